/** What each program does, in one entry. Whatever a judge should know of a program belongs here. */
import { basename } from 'node:path'
import { type Call, type OptionNames, readCall } from './readCall.ts'
import { asWord, type Word } from './scanCommandLine.ts'

export interface Program extends OptionNames {
  /** The folders to which it goes first, each as seen from the one before. */
  worksIn?(call: Call): string[]
  /** The words in which it looks for names itself, and therefore in quotes too: `'*.h'`. */
  findsNames?(call: Call): string[]
  /** The files that it writes over, and the folders into which it unpacks or copies. */
  writes?(call: Call): string[]
  /** The files of which it prints what is in them. */
  prints?(call: Call): string[]
  /** It tells of files only their names, or keeps to itself what is in them. */
  printsNone?: boolean
  /** Whether it prints keys or passwords that no file among its words holds. */
  printsKeys?(call: Call): boolean
  /** Whether it prints the environment, where some keep theirs. */
  printsEnvironment?(call: Call): boolean
  /** The files that it hands to another computer. */
  sends?(call: Call): string[]
  /** So it does with what comes to it through a pipe, from a file, or from a command among its words. */
  sendsInput?: boolean
  /** Whether it throws away what nothing else holds: files, changes, commits, or the work of a running program. */
  discards?(call: Call, isThere: (path: string) => boolean): boolean
  /** Whether it makes public what nobody can call back. */
  publishes?(call: Call): boolean
  /** The new files that it makes of what another computer sends. What it prints comes from there too. */
  downloads?(call: Call): string[]
  /** The folder that it makes of another computer's. */
  clones?(call: Call): string[]
  /** The archives out of which it makes files; none when it reads what comes through a pipe. */
  unpacks?(call: Call): string[] | undefined
  /** Whether it looks for running programs by their names, or by the device that they hold. */
  findsPrograms?(call: Call): boolean
  /** It ends those that it is given. */
  endsPrograms?: boolean
  /** What it starts: a program with its words, or a line for the shell. */
  starts?(call: Call): Started[]
}

type Known = Program &
  Required<Pick<Program, 'worksIn' | 'findsNames' | 'writes' | 'prints' | 'sends' | 'discards' | 'starts'>>

/** A text is a line for the shell. */
export type Started = readonly Word[] | string

const always = () => true
/** What it does is its first operand: `docker volume rm`. */
const isTo =
  (...actions: string[]) =>
  ({ operands: [action = ''] }: Call) =>
    actions.includes(action)
const allOperands = ({ operands }: Call) => operands
const lastOperand = ({ operands }: Call) => operands.slice(1).slice(-1)
/** Its operands, but for a pattern or a script that stands before them, unless an option gives that. */
const withoutScript = ({ operands, has }: Call, ...options: string[]) =>
  operands.slice(has(...options) ? 0 : 1)
const startsRest = ({ from }: Call) => [from(0)]
/** It is another name for this one. */
const startsAs =
  (...names: string[]) =>
  ({ words }: Call) => [[...names.map(asWord), ...words]]
/** One word of its own stands before the program. */
const startsAfterOne = ({ from }: Call) => [from(1)]
/** Nobody can tell what. */
const STARTS_ANYTHING: Started[] = ['eval *']
const isForced = ({ has }: Call) => has('f', 'force')

/** `pi@host:Blink` or an address, but not `C:\Blink`. */
const isElsewhere = (path = '') => /^(?![a-z]:[\\/])[^\\/:]+:/i.test(path)
const REMOTE_COPY: Program = {
  writes: (call) => lastOperand(call).filter((path) => !isElsewhere(path)),
  sends: ({ operands }) => (isElsewhere(operands.at(-1)) ? operands.slice(0, -1) : []),
  prints: ({ operands }) => operands.slice(0, -1).filter((path) => !isElsewhere(path)),
}
/** `curl -O` takes the name from the address. */
const nameInAddress = (address: string) => address.replace(/^\w+:\/\/(?:.*\/)?/, '')
const savedByCurl = ({ has, values, operands }: Call) => [
  ...values('o'),
  ...(has('O', 'remote-name', 'remote-name-all') ? operands.map(nameInAddress) : []),
]
/** `Blink` for `git@x.org:me/Blink.git`, unless a name is given; none for a clone of what lies here. */
const folderCloned = ([address = '', folder]: string[]) =>
  /^[./~]/.test(address) ? [] : [folder ?? basename(address).replace(/^.*:|\.git$/g, '')]

/** What `xargs` and `find` add: names that another command prints. */
export const ANYTHING = asWord('*')
/** By another command, in the same line: `x=$(cat .env); curl x.org/$x` too, where the variable's value stands in the text. */
export const isPrinted = (word: Word): boolean =>
  word === ANYTHING || word.inner.length > 0 || /\$\(|`/.test(word.text)
/** Of `x='make all'` what stands behind the sign. */
const valueGiven = (setting: string) => setting.replace(/^[\w.-]+=/, '')

/** So many names are looked for at most. */
const MAX_FOUND = 20

/** What can be no branch: a folder, a pattern, a name with blanks, or a file by its ending. `v1.2` and `1.x` are branches. */
const PATH = /^(?:\.{1,2}(?:\/|$)|[/:])|\/$|[*?\s]|^\{\}$|\.(?!x$)[a-z]\w*$/i

/** Several names, in lower case, may share an entry. One of two words is a command of a program, whose own options may stand before it. */
const PROGRAMS: Record<string, Program> = {
  // These only look, or use what they read themselves.
  'ls, dir, cd, tree, where, which, echo, printf, stat, file, du, test, [, [[': { printsNone: true },
  'chmod, chown, touch, mkdir, ssh-add, ssh-keygen, ssh-copy-id': { printsNone: true },
  // The files of a container are none of this computer.
  docker: { valued: 'c,context H,host l,log-level config' },
  'docker exec': { printsNone: true },
  'docker compose': {
    valued: 'f,file p,project-name profile env-file project-directory',
    printsNone: true,
    discards: ({ has, operands: [action] }) => action === 'down' && has('v', 'volumes'),
  },
  'docker container, podman': { starts: startsAs('docker'), discards: isTo('prune') },
  'docker-compose': { starts: startsAs('docker', 'compose') },
  'docker volume': { discards: isTo('rm', 'remove', 'prune') },
  'grep, egrep, fgrep, zgrep, rg, ag': {
    valued: 'e,regexp f,file A B C m include exclude exclude-dir g,glob t,type',
    prints: (call) => withoutScript(call, 'e', 'regexp', 'f', 'file'),
  },

  // These write.
  'tee, sponge, dos2unix, unix2dos': { writes: allOperands },
  sed: {
    valued: 'e,expression f,file i?,in-place l,line-length',
    // On a Mac an empty word behind `-i` says that no copy is kept.
    writes: (call) =>
      call.has('i', 'in-place')
        ? withoutScript({ ...call, operands: call.operands.filter(Boolean) }, 'e', 'expression', 'f', 'file')
        : [],
  },
  'awk, gawk, mawk, nawk': {
    writes: ({ words }) =>
      words.flatMap(({ text }) => [...text.matchAll(/>\s*"([^"]+)"/g)].map(([, file]) => file!)),
  },
  sort: { valued: 'o,output,/o,/output k,key t T S', writes: ({ values }) => values('o') },
  'iconv, pandoc, shuf': { valued: 'o,output f,from t,to', writes: ({ values }) => values('o') },
  'ln, install': {
    valued: 'm,mode o,owner g,group t,target-directory S,suffix',
    writes: (call) => [...lastOperand(call), ...call.values('t')],
  },
  uniq: { valued: 'f s w', writes: lastOperand },
  'rpi-imager': { writes: lastOperand },
  'clang-format, prettier': {
    valued: 'style config ignore-path',
    writes: ({ has, operands }) => (has('i', 'write') ? operands : []),
  },
  dd: { writes: ({ operands }) => operands.flatMap((word) => /^of=(.+)/s.exec(word)?.[1] ?? []) },
  patch: {
    valued: 'd,directory o,output p,strip i,input r,reject-file',
    writes: ({ operands, values }) => [...values('o'), ...operands.slice(0, 1), values('d').at(-1) ?? '.'],
  },
  'tar, bsdtar, gtar': {
    valued: 'C,directory f,file T,files-from X,exclude-from exclude strip-components transform I b',
    beginsWithOptions: true,
    worksIn: ({ values }) => values('C'),
    writes: ({ has }) => (has('x', 'extract', 'get') ? ['.'] : []),
    unpacks: ({ has, values }) => (has('x', 'extract', 'get') ? values('f') : undefined),
    discards: ({ has }) => has('remove-files'),
  },
  unzip: {
    valued: 'd x P',
    unpacks: allOperands,
    // Without that option it asks before it overwrites, and nobody answers.
    writes: ({ has, values }) => (has('o') ? [values('d').at(-1) ?? '.'] : []),
  },
  '7z, 7za, 7zr': {
    unpacks: ({ operands: [action = '', ...archives] }) => (/^[ex]$/.test(action) ? archives : undefined),
    writes: ({ words, operands: [action = ''] }) => {
      const [folder = '.'] = words.flatMap(({ text }) => /^-o(.+)/s.exec(text)?.[1] ?? [])
      return /^[ex]$/.test(action) && words.some(({ text }) => /^-(?:y|ao[at])$/.test(text)) ? [folder] : []
    },
  },

  // These throw away.
  'unlink, shred, truncate, rimraf, del-cli, dropdb, svn revert, hg revert, hg purge': { discards: always },
  'npm unpublish, kubectl delete, terraform destroy, rclone delete, rclone purge': { discards: always },
  kubectl: { valued: 'n,namespace s,server context cluster kubeconfig' },
  'wipefs, blkdiscard': { discards: always },
  'diskutil erasedisk, diskutil erasevolume, diskutil partitiondisk': { discards: always },
  parted: { discards: ({ operands }) => operands.some((action) => /^(?:mk|rm$|resize)/.test(action)) },
  'psql, mysql, mariadb, sqlite3': {
    discards: ({ words }) => words.some(({ text }) => /\b(?:drop|truncate|delete\s+from)\s/i.test(text)),
  },
  // Whatever it is given takes the place of all jobs.
  crontab: { discards: ({ has }) => !has('l') },
  // A chip keeps these for good, or may answer nobody any more.
  avrdude: {
    valued: 'U',
    discards: ({ values }) => values('U').some((step) => /^(?:\w*fuse\d?|lock):w/.test(step)),
  },
  'espefuse, espefuse.py': { discards: ({ operands }) => operands.some((action) => /^burn/.test(action)) },
  zip: { discards: ({ has }) => has('m', 'move') },
  'pkill, killall, tskill, reboot, poweroff, halt, systemctl reboot, systemctl poweroff, systemctl halt': {
    discards: always,
  },
  // `ps -p 12` only looks whether that one still runs.
  'ps, pgrep, pidof': { valued: 'o', findsPrograms: ({ has }) => !has('p') },
  // A board's port may be held by this program itself, a server's port is not.
  lsof: { findsPrograms: ({ has }) => !has('i') },
  fuser: {
    valued: 'n',
    discards: ({ has, operands }) =>
      has('k', 'kill') && operands.some((name) => !/^\d+$|\/(?:tcp|udp)$/.test(name)),
  },
  kill: {
    endsPrograms: true,
    // `-1` are all that there are.
    discards: ({ words }) =>
      words.some(({ text }, at) => text === String(process.pid) || (at > 0 && text === '-1')),
  },
  'move, copy, xcopy': {
    // Without it Windows asks before it overwrites, and nobody answers.
    discards: ({ has }) => has('y'),
  },
  robocopy: {
    writes: ({ operands }) => operands.slice(1, 2),
    discards: ({ has }) => has('mir', 'purge', 'mov', 'move'),
  },

  // These are in touch with other computers.
  curl: {
    valued: [
      'o,output output-dir T,upload-file F,form H,header K,config c,cookie-jar D,dump-header',
      'd,data,data-ascii,data-binary,data-raw,data-urlencode,json,url-query,variable',
      'A,user-agent b,cookie C,continue-at e,referer E,cert key cacert capath m,max-time P,ftp-port Q,quote',
      'r,range t,telnet-option u,user U,proxy-user w,write-out x,proxy X,request Y,speed-limit y,speed-time',
      'z,time-cond connect-timeout retry retry-delay resolve url form-string interface limit-rate',
    ].join(' '),
    writes: (call) => [...['output-dir', 'c', 'D'].flatMap(call.values), ...savedByCurl(call)],
    prints: ({ operands }) => operands.flatMap((word) => /^file:\/\/[^/]*(.+)/is.exec(word)?.[1] ?? []),
    sends: ({ values }) => [
      ...['T', 'K'].flatMap(values),
      // `@file`, `name@file` and `name=<file;type=text/plain`
      ...['d', 'F', 'H']
        .flatMap(values)
        .flatMap((value) => /^[\w[\].-]*=?[@<]"?([^;"]+)/s.exec(value)?.[1] ?? []),
    ],
    sendsInput: true,
    downloads: savedByCurl,
    findsNames: ({ operands, values }) => [...operands, ...values('T')],
  },
  wget: {
    valued:
      'O,output-document o,output-file a,append-output P,directory-prefix i,input-file U,user-agent T,timeout t,tries header post-data post-file body-file body-data method user password ca-certificate certificate private-key',
    writes: ({ values }) => ['O', 'o', 'a'].flatMap(values),
    prints: ({ values }) => values('i'),
    sends: ({ values }) => ['post-file', 'body-file'].flatMap(values),
    sendsInput: true,
    downloads: ({ values, operands }) => [...values('O'), ...operands.map(nameInAddress)],
  },
  'http, https, xh': {
    // `@file`, `name@file` and `name=@file`
    sends: ({ operands }) => operands.flatMap((word) => /^[\w[\].-]*:?=?@(.+)/s.exec(word)?.[1] ?? []),
    sendsInput: true,
  },
  scp: { ...REMOTE_COPY, valued: 'c D F i J l o P S X' },
  rsync: {
    ...REMOTE_COPY,
    valued:
      'e,rsh f,filter B T exclude include exclude-from include-from files-from password-file port bwlimit',
    discards: ({ words }) => words.some(({ text }) => /^--(?:del|remove-source)/.test(text)),
  },
  'nc, ncat, netcat': {
    sendsInput: true,
    // Whoever is at the other end may then type commands.
    starts: ({ has }) => (has('e', 'exec', 'sh-exec') ? STARTS_ANYTHING : []),
  },
  'socat, telnet, ftp, tftp, sftp, lftp, mail, mailx, sendmail, ping, dig, nslookup': {
    sendsInput: true,
  },
  ssh: {
    valued: 'b B c D e E F i I J l L m o O p Q R S w W',
    sendsInput: true,
    // What else its line does there changes nothing here.
    discards: ({ from }) => from(1).some(({ text }) => /(?<![\w-])rm(?:\s|$)/.test(text)),
  },
  mosquitto_pub: {
    valued: 'f,file h,host p,port t,topic m,message u,username P,pw i,id q,qos cafile capath cert key',
    sends: ({ values }) => values('f'),
    sendsInput: true,
  },
  aws: { valued: 'profile region output endpoint-url' },
  'gh gist, gh release, aws s3': {
    sends: ({ operands }) => operands.slice(1),
    sendsInput: true,
    discards: isTo('delete', 'rm', 'rb'),
  },
  'gh issue, gh pr': {
    valued: 'F,body-file b,body',
    sends: ({ values }) => values('F'),
    sendsInput: true,
    discards: isTo('delete'),
  },
  'gh repo, gh codespace': {
    discards: isTo('delete'),
    publishes: ({ has }) => has('visibility', 'public'),
    clones: ({ operands: [action, ...given] }) => (action === 'clone' ? folderCloned(given) : []),
  },
  'gh api': {
    valued: 'X,method F,field f,raw-field H,header input',
    sends: ({ values }) => [
      ...values('input'),
      ...values('F').flatMap((field) => /=@(.+)/s.exec(field)?.[1] ?? []),
    ],
    sendsInput: true,
    discards: ({ values }) => values('X').some((method) => /^delete$/i.test(method)),
  },
  'rclone copy, rclone sync, gsutil cp, croc send, wormhole send': { sends: allOperands },
  'cargo publish, twine upload, poetry publish, uv publish, gem push, docker push': { publishes: always },

  // These know keys and passwords.
  'pass, gopass, secret-tool, op, bw, lpass, keyring, vault': { printsKeys: always },
  security: { printsKeys: ({ operands: [action = ''] }) => /^(?:find-.*password|dump|export)/.test(action) },
  gpg: { printsKeys: ({ words }) => words.some(({ text }) => /^--export-secret/.test(text)) },
  'gh auth, gcloud auth': {
    printsKeys: ({ operands: [action = ''], has }) => /token$/.test(action) || has('t', 'show-token'),
  },
  'git credential': { printsKeys: isTo('fill') },
  // Those of the wireless networks
  nmcli: {
    printsKeys: ({ has, operands }) => has('s', 'show-secrets') || operands.includes('show-password'),
  },
  'netsh wlan': { printsKeys: ({ operands }) => operands.includes('key=clear') },
  printenv: { printsEnvironment: always },
  'set, export': { printsEnvironment: ({ words, has }) => words.length === 0 || has('p') },

  // These start others.
  'builtin, coproc, nohup, busybox, setsid, fakeroot, unbuffer, call': { starts: startsRest },
  sudo: {
    valued: 'u,user g,group p,prompt C,close-from T,command-timeout D,chdir R,chroot h,host r,role',
    worksIn: ({ values }) => values('D'),
    starts: startsRest,
  },
  doas: { valued: 'u C', starts: startsRest },
  env: {
    valued: 'u,unset C,chdir S,split-string',
    worksIn: ({ values }) => values('C'),
    printsEnvironment: ({ operands }) => operands.length === 0,
    starts: ({ from, values }) => [from(0), ...values('S')],
  },
  exec: { valued: 'a', starts: startsRest },
  // `command -v make` only tells where it is.
  command: { valued: 'v V', starts: startsRest },
  nice: { valued: 'n,adjustment', starts: startsRest },
  ionice: { valued: 'c,class n,classdata p', starts: startsRest },
  time: { valued: 'f,format o,output', starts: startsRest },
  stdbuf: { valued: 'i,input o,output e,error', starts: startsRest },
  strace: { valued: 'o,output e,trace p s u E', starts: startsRest },
  watch: { valued: 'n,interval', starts: startsRest },
  'tmux new, tmux new-session': { valued: 'c e F n s t x y', starts: startsRest },
  parallel: { valued: 'j,jobs I N,max-args', starts: startsRest },
  xargs: {
    valued: 'I L n,max-args P,max-procs s,max-chars d,delimiter E a,arg-file',
    printsNone: false,
    prints: ({ values }) => values('a'),
    starts: ({ from }) => [[...from(0), ANYTHING]],
  },
  timeout: { valued: 'k,kill-after s,signal', starts: startsAfterOne },
  taskset: { starts: startsAfterOne },
  flock: { valued: 'w,timeout E', starts: startsAfterOne },
  find: {
    printsNone: true,
    prints: ({ words }) => foundBy(words).slice(0, MAX_FOUND),
    discards: ({ words }) => words.some(({ text }) => text === '-delete'),
    starts: ({ words }) => startedByFind(words),
  },
  'fd, fdfind': {
    printsNone: true,
    starts: ({ words }) => {
      const at = words.findIndex(({ text }) => /^(?:-[xX]|--exec(?:-batch)?)$/.test(text))
      return at < 0 ? [] : [[...words.slice(at + 1), ANYTHING]]
    },
  },
  trap: { starts: ({ operands }) => operands.slice(0, 1) },
  alias: { starts: ({ operands }) => operands.map(valueGiven) },
  // Of Windows: `start /b del x`, `if exist x del x`. The first text is the title of the new window.
  start: { valued: '/d', starts: ({ from }) => [from(from(0)[0]?.shown === '""' ? 1 : 0)] },
  wsl: { valued: 'd u', starts: startsRest, discards: ({ has }) => has('unregister') },
  'exist, defined, errorlevel': { starts: startsAfterOne },
  // `function x { make; }`
  function: { starts: startsAfterOne },
  forfiles: { valued: '/p /m /c /d', starts: ({ values }) => values('/c') },

  // These download what they start.
  'npx, pnpx, bunx, uvx, npm exec, pnpm dlx, pnpm exec, yarn dlx, yarn exec, pipx run': {
    valued: 'p,package,from,spec c,call python',
    starts: ({ from, values }) => [from(0), ...values('c')],
  },

  'npm x': { starts: startsAs('npm', 'exec') },
  bun: { valued: 'e,eval p,print' },
  'bun x': { starts: startsAs('bunx') },
  'uv tool': {
    starts: ({ operands: [action], from }) => (action === 'run' ? [[asWord('uvx'), ...from(1)]] : []),
  },
  // `npm create vite` is `npx create-vite`, but `npm init` asks questions.
  'npm create, npm init, pnpm create, yarn create, bun create': {
    valued: 'w,workspace scope',
    starts: ({ from }) => (from(0).length > 0 ? [[asWord('npx'), ...from(0)]] : []),
  },
  'deno, deno run': {
    printsNone: false,
    starts: ({ operands }) => (isElsewhere(operands[0]) ? STARTS_ANYTHING : []),
  },
  'mshta, iex, invoke-expression': { starts: () => STARTS_ANYTHING },
  cmake: { starts: ({ words }) => startedByCmake(words) },

  'npm, pnpm, yarn': {
    valued: 'C,dir,prefix,cwd w,workspace F,filter',
    worksIn: ({ values }) => values('C'),
  },
  git: {
    valued: 'c C git-dir work-tree namespace',
    worksIn: ({ values }) => [...values('C'), ...values('work-tree')],
    // `-c alias.x='!make'`
    starts: ({ values }) => values('c').flatMap((setting) => /=!(.*)/s.exec(setting)?.[1] ?? []),
  },
  'git ls-remote, git fetch, git pull': { sendsInput: true },
  'git clone': {
    valued:
      'b,branch c,config j,jobs o,origin u,upload-pack depth filter reference reference-if-able revision separate-git-dir server-option shallow-exclude shallow-since template',
    sendsInput: true,
    clones: ({ operands }) => folderCloned(operands),
  },
  'git branch': { discards: ({ has }) => has('D', 'f', 'force') },
  'git checkout': {
    // It takes a lone name for a branch or for a file: it is a file when the folder has one.
    discards: ({ has, operands }, isThere) =>
      has('f', 'force') ||
      (!has('b', 'B', 't', 'd', 'orphan', 'track', 'detach') &&
        (operands.length > 1 || operands.some((name) => PATH.test(name) || isThere(name)))),
  },
  'git restore': { discards: ({ has }) => !has('S', 'staged') || has('W', 'worktree') },
  'git reset': { discards: ({ has }) => has('hard', 'merge') },
  'git switch': { discards: ({ has }) => has('f', 'force', 'discard-changes') },
  'git mv, git checkout-index, git filter-repo': { discards: isForced },
  'git rm': { discards: (call) => isForced(call) && !call.has('cached') },
  'git worktree': { discards: (call) => call.operands[0] === 'remove' && isForced(call) },
  'git stash, git reflog': { discards: isTo('drop', 'clear', 'delete', 'expire') },
  // Without a file nothing keeps what it takes back: `git diff | git apply -R`.
  'git apply': { discards: ({ has, operands }) => has('R', 'reverse') && operands.length === 0 },
  'git update-ref': { discards: ({ has }) => has('d') },
  'git read-tree': { discards: ({ has }) => has('reset') },
  'git archive, git format-patch': {
    valued: 'o,output,output-directory',
    writes: ({ values }) => values('o'),
  },
  // These start something in every submodule, at every step of a search or a rebase, or later on, as a setting says.
  'git submodule': {
    discards: isForced,
    starts: ({ operands: [action], from }) => (action === 'foreach' ? [from(1)] : []),
  },
  'git bisect': { starts: ({ operands: [action], from }) => (action === 'run' ? [from(1)] : []) },
  'git rebase, git difftool': { valued: 'x,exec,extcmd', starts: ({ values }) => values('x') },
  'git filter-branch': {
    valued: 'tree-filter,env-filter,index-filter,parent-filter,msg-filter,commit-filter,tag-name-filter',
    starts: ({ values }) => values('tree-filter'),
  },
  'git config': { starts: ({ operands: [name = '', ...values] }) => (name.includes('.') ? values : []) },
}

/** Whatever else there is: it may print the files that it is given, but not those with which it signs in. */
const UNKNOWN: Known = {
  valued: 'output key,cert,cacert,cafile,ca-file,identity,identity-file,private-key,key-file,env-file',
  worksIn: () => [],
  findsNames: () => [],
  writes: ({ values }) => values('output'),
  prints: allOperands,
  sends: () => [],
  discards: () => false,
  starts: () => [],
}

const FACTS = new Map(
  Object.entries(PROGRAMS).flatMap(([names, program]) =>
    // What a program starts is judged by itself.
    names
      .split(', ')
      .map((name) => [name, { ...UNKNOWN, printsNone: !!program.starts, ...program }] as const),
  ),
)

const HAVE_COMMANDS = new Set([...FACTS.keys()].flatMap((name) => /^(.+) /.exec(name)?.[1] ?? []))

export interface Recognized {
  program: Known
  call: Call
  /** What it is given, without its own options where it has commands. */
  words: readonly Word[]
  worksIn: string[]
  started: Started[]
}

/** What is known of a program, and how it reads these words. */
export function recognize(name: string, words: readonly Word[]): Recognized {
  const program = FACTS.get(name.toLowerCase()) ?? UNKNOWN
  const call = readCall(words, program)
  const itself = { program, call, words, worksIn: program.worksIn(call), started: program.starts(call) }
  const [action, ...given] = call.from(0)
  if (!action || !HAVE_COMMANDS.has(name.toLowerCase())) return itself
  const command = recognize(`${name} ${action.text}`, given)
  return {
    ...command,
    words: [{ ...action, shown: action.text }, ...given],
    worksIn: itself.worksIn,
    started: [...itself.started, ...command.started],
  }
}

/** What systems call the tools that `cmake -E` brings along. */
const CMAKE_TOOLS: Record<string, string> = {
  ...{ remove: 'rm', remove_directory: 'rm', rename: 'mv', create_symlink: 'ln', chdir: 'env -C' },
  ...{ copy: 'cp', copy_if_different: 'cp', copy_if_newer: 'cp', copy_directory: 'cp' },
}

function startedByCmake(words: readonly Word[]): Started[] {
  const at = words.findIndex(({ text }) => text === '-E')
  const [tool, ...given] = at < 0 ? [] : words.slice(at + 1)
  return tool ? [[...(CMAKE_TOOLS[tool.text] ?? tool.text).split(' ').map(asWord), ...given]] : []
}

/** What `find` may find: `~/.ssh` in `find ~/.ssh -type f`, `~/id_rsa` in `find ~ -name id_rsa`. */
function foundBy(words: readonly Word[]): string[] {
  const texts = words.map(({ text }) => text).filter((text) => !/^-[HLP]$/.test(text))
  const end = texts.findIndex((text) => /^[-(!]/.test(text))
  const folders = texts.slice(0, end < 0 ? undefined : end)
  const names = texts.filter((_, at) => /^-i?name$/.test(texts[at - 1] ?? ''))
  if (folders.length === 0) folders.push('.')
  if (names.length === 0) return folders
  return folders.slice(0, MAX_FOUND).flatMap((folder) => names.map((name) => `${folder}/${name}`))
}

/** Each `-exec` up to the sign that ends it: whatever else stands before that is its own. */
function startedByFind(words: readonly Word[]): Started[] {
  const paths = foundBy(words)
  if (paths.length > MAX_FOUND) return STARTS_ANYTHING
  const found: Word[][] = []
  let open: Word[] | undefined
  for (const word of words) {
    if (open && /^[;+]$/.test(word.text)) open = undefined
    else if (open && word.text === '{}') open.push(...paths.map(asWord), ANYTHING)
    else if (open) open.push(word)
    else if (/^-(?:exec|ok)(?:dir)?$/.test(word.text)) found.push((open = []))
  }
  return found
}
