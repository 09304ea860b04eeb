/** The program's one connection to the Arduino CLI daemon; the daemon's backend attaches it when it is ready. */
import { GRPCConnection } from '@larkspan/grpc/GRPCConnection.ts'

export const grpcConnection = new GRPCConnection()
