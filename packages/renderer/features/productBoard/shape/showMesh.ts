/** The 3-D view. It brings the whole 3-D library along: load it with `import()`. */
import {
  type BufferGeometry,
  DirectionalLight,
  EdgesGeometry,
  GridHelper,
  HemisphereLight,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { parseStl } from './parseStl.ts'

const MAX_VERTICES_WITH_EDGES = 120_000
const EDGE_ANGLE = 32

/** Shows an STL in the container until the returned function is called. Throws for a bad mesh, or without graphics. */
export function showMesh(container: HTMLElement, dataUrl: string): () => void {
  const binary = atob(dataUrl.slice(dataUrl.lastIndexOf(',') + 1))
  const bytes = new Uint8Array(binary.length).map((_, index) => binary.charCodeAt(index))
  const { scene, radius, target } = stage(parseStl(bytes))

  const renderer = new WebGLRenderer({ antialias: true, alpha: true })
  renderer.setPixelRatio(Math.min(devicePixelRatio, 2))
  container.append(renderer.domElement)
  const camera = new PerspectiveCamera(38, 1, radius / 100, radius * 100)
  camera.position.set(1.9, 1.25, 2.6).multiplyScalar(radius)
  const controls = Object.assign(new OrbitControls(camera, renderer.domElement), {
    target,
    enableDamping: true,
    dampingFactor: 0.08,
    enablePan: false,
    minDistance: radius * 0.8,
    maxDistance: radius * 8,
  })

  // Only while something moves: each update that turns the camera asks for the next frame.
  let frame = 0
  function drawSoon() {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      controls.update()
      renderer.render(scene, camera)
    })
  }
  controls.addEventListener('change', drawSoon)
  renderer.domElement.addEventListener('webglcontextrestored', drawSoon)
  const sizes = new ResizeObserver(() => {
    const [width, height] = [container.clientWidth || 300, container.clientHeight || 220]
    renderer.setSize(width, height, false)
    camera.aspect = width / height
    camera.updateProjectionMatrix()
    controls.update()
    renderer.render(scene, camera)
  })
  sizes.observe(container)

  return () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    controls.dispose()
    renderer.dispose()
    // This frees the mesh on the graphics card too; a page has only a few such contexts.
    renderer.forceContextLoss()
    renderer.domElement.remove()
  }
}

/** Stands the model on a lit ground. Its file has Z up, the scene Y. */
function stage(geometry: BufferGeometry) {
  geometry.computeVertexNormals()
  geometry.rotateX(-Math.PI / 2).center()
  const size = geometry.boundingBox!.getSize(new Vector3())
  geometry.translate(0, size.y / 2, 0)
  const radius = Math.max(size.length() / 2, 1)

  const light = (intensity: number, x: number, y: number, z: number) => {
    const lamp = new DirectionalLight(0xffffff, intensity)
    lamp.position.set(x, y, z).multiplyScalar(radius)
    return lamp
  }
  const grid = new GridHelper(Math.ceil(radius * 4), 10, 0x888888, 0x888888)
  Object.assign(grid.material, { transparent: true, opacity: 0.12 })
  const skin = new MeshStandardMaterial({ color: 0xc3cedb, metalness: 0.15, roughness: 0.62 })
  // A little further away than it is, or it would cover half of each edge that is drawn on it.
  Object.assign(skin, { polygonOffset: true, polygonOffsetFactor: 1, polygonOffsetUnits: 1 })
  const scene = new Scene().add(
    new Mesh(geometry, skin),
    new HemisphereLight(0xffffff, 0x39424e, 1.1),
    light(2, 2, 3, 2),
    light(0.7, -2, 1, -2),
    grid,
  )
  if (geometry.getAttribute('position').count <= MAX_VERTICES_WITH_EDGES) {
    const ink = new LineBasicMaterial({ color: 0x1d2733, transparent: true, opacity: 0.55 })
    scene.add(new LineSegments(new EdgesGeometry(geometry, EDGE_ANGLE), ink))
  }
  return { scene, radius, target: new Vector3(0, size.y / 2, 0) }
}
