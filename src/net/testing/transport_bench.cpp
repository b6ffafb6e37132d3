// Calls a second with a thousand under way: the whole client beside a bare loop over the same frames.
#include <benchmark/benchmark.h>
#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>

#include "net/testing/test_client.h"
#include "platform/core/format.h"
#include "platform/core/json.h"

namespace game {

using protomodel::grpc::Frame;

namespace {

using namespace protomodel::rpc;
using protomodel::Any;

// Both benchmarks make 20,000 calls an iteration to a FrameServer of their own, which answers
// through Respond, and keep at most a thousand unanswered. BareLoop drives a single gRPC stream by
// its completion queue, with nothing else around it. WholeClient sends the same request through
// ServiceManager, over gRPC or a web socket, with coroutines that go on as frames are run. The
// distance between the results is what the client's own layers cost.
constexpr int kUnderWay = 1000;
constexpr int kCalls = 20'000;

SetNationRequest Request() {
  SetNationRequest request;
  request.idempotenceKey = "0f8fad5b-d9cb-469f-a165-70867728950e";
  return request;
}

// The sequence is copied from the request, as it ties an answer to its call. Methods other than
// SetNation get a login response, which the whole client needs in order to connect.
void Respond(const ClientConnection& client, const Frame& request) {
  Frame answer;
  answer.method = request.method;
  answer.sequence = request.sequence;
  answer.payload = request.method == RpcMethod::SetNation ? Any::Pack(SetNationResponse()) : Any::Pack(LoginResponse());
  client->Send(answer);
}

void BareLoop(benchmark::State& state) {
  const GrpcChannel sameHeap("127.0.0.1:1");  // a channel of the client's sets the heap up for compression
  const FrameServer server({.received = &Respond});
  grpc::GenericStub stub(
      grpc::CreateChannel(Format("127.0.0.1:{0}", server.GrpcPort()), grpc::InsecureChannelCredentials()));
  grpc::ClientContext context;
  context.set_compression_algorithm(GRPC_COMPRESS_GZIP);
  grpc::CompletionQueue queue;
  const auto stream = stub.PrepareCall(&context, "/protomodel.grpc.FrameService/Do", &queue);
  enum Tag : std::uint8_t { kStart, kRead, kWrite, kFinish };
  char tags[4];  // their addresses tell the operations apart
  const auto tagOf = [&tags](Tag tag) { return &tags[tag]; };
  void* tag = nullptr;
  bool isOk = false;
  stream->StartCall(tagOf(kStart));
  queue.Next(&tag, &isOk);

  grpc::ByteBuffer incoming;
  stream->Read(&incoming, tagOf(kRead));
  // Counts on through all iterations, since they share one stream.
  int sequence = 0;
  for (auto _ : state) {
    int sent = 0;
    int received = 0;
    bool isWriting = false;
    while (received < kCalls) {
      // A gRPC stream takes one write at a time, hence isWriting. With 1000 sent and none received
      // the window is full, and the first answer makes room for call 1001.
      if (!isWriting && sent < kCalls && sent - received < kUnderWay) {
        Frame frame;
        frame.payload = Any::Pack(Request());
        frame.method = RpcMethod::SetNation;
        frame.sequence = ++sequence;
        const grpc::Slice slice(protomodel::Serialize(frame));
        stream->Write({&slice, 1}, tagOf(kWrite));
        isWriting = true;
        ++sent;
      }
      // A read is pending whenever this is reached, so the wait ends even when nothing may be
      // written.
      queue.Next(&tag, &isOk);
      if (tag == tagOf(kWrite)) {
        isWriting = false;
        continue;
      }
      grpc::Slice slice;
      if (!isOk || !incoming.DumpToSingleSlice(&slice).ok()) return state.SkipWithError("The stream has broken");
      const auto frame = protomodel::Parse<Frame>({reinterpret_cast<const char*>(slice.begin()), slice.size()});
      // Unpacking belongs to the measured work, and DoNotOptimize keeps the compiler from dropping
      // its unused result.
      benchmark::DoNotOptimize(frame.payload->Unpack<SetNationResponse>());
      ++received;
      // The buffer is used again, so the next read may start only after the answer has been taken
      // out of it.
      stream->Read(&incoming, tagOf(kRead));
    }
  }
  state.SetItemsProcessed(state.iterations() * kCalls);
  // Without the cancellation, Finish would wait for the server to end the stream.
  context.TryCancel();
  grpc::Status status;
  stream->Finish(&status, tagOf(kFinish));
  while (tag != tagOf(kFinish)) queue.Next(&tag, &isOk);
  // gRPC wants a queue shut down and emptied before it is destroyed; Next returns false once
  // nothing is left.
  queue.Shutdown();
  while (queue.Next(&tag, &isOk)) {
  }
}
BENCHMARK(BareLoop)->Unit(benchmark::kMillisecond)->UseRealTime();

Task<> Call(std::shared_ptr<ServiceManager> services, int* left, int* done) {
  while (*left > 0) {
    // Taken before the wait, while no other coroutine can run in between, so the thousand of them
    // together start no call twice.
    --*left;
    if (!co_await services->Send<SetNationResponse>(RpcMethod::SetNation, Request())) *left = 0;
    ++*done;
  }
}

void WholeClient(benchmark::State& state) {
  TestLog::Install();
  const FrameServer server({.received = &Respond});
  const bool useGrpc = state.range(0) == 1;
  auto settings = FromJson<ServerSettings>(Format(
      R"({{"_localGrpcUrl": "127.0.0.1:{0}", "_localUrl": "127.0.0.1:{1}"}})", server.GrpcPort(), server.WebPort()));
  settings.SetConnection({.useGrpc = useGrpc, .callTimeoutInSeconds = 10});
  // Declared after the server and so destroyed before it: the client shuts down while its server
  // still runs.
  const TestClient client(settings);
  if (!client.Connect()) return state.SkipWithError("There is no connection");
  auto last = std::chrono::steady_clock::now();
  for (auto _ : state) {
    int left = kCalls;
    int done = 0;
    // The coroutines hold pointers to this iteration's counters, which is why the loop below stays
    // until all calls are counted as done.
    for (int i = 0; i < kUnderWay; ++i) Call(client.services, &left, &done).Forget();
    while (done < kCalls) {
      const auto now = std::chrono::steady_clock::now();
      // Each frame is given the real time since the one before, so the client's timeouts run by
      // the real clock although frames follow each other without a pause.
      FrameLoop::RunFrame(now - std::exchange(last, now));
    }
  }
  state.SetItemsProcessed(state.iterations() * kCalls);
}
// The argument 1 selects gRPC and 0 the web socket. Real time is used because this thread's CPU
// time would leave out the work of other threads.
BENCHMARK(WholeClient)->ArgName("grpc")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace game
