#include "net/grpc/grpc_stream.h"

#include <grpc/support/log.h>
#include <grpc/support/time.h>
#include <grpcpp/alarm.h>
#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <iterator>
#include <mutex>
#include <thread>

#include "framework/logging/log_manager.h"
#include "net/settings/distance.h"

namespace game {
namespace detail {

namespace {

constexpr int kLargestReceivedMessage = 40 << 20;
// A backend that sends more than this before the main thread has taken any of it loses its connection.
constexpr std::size_t kMostUnreadBytes = 128 << 20;
constexpr int kLongestReconnectPause = 1'000;  // milliseconds
constexpr int kLongestConnecting = 8'000;      // to one address: behind a dead one a login is still in time
constexpr int kSilenceThatServersAllow = 300'000;
constexpr int kLongestUnansweredTime = 10'000;

const LoggerOf<GrpcChannel> s_log;

void WriteLog(gpr_log_func_args* entry) {
  const auto level = entry->severity == GPR_LOG_SEVERITY_ERROR ? LogLevel::Warning : LogLevel::Information;
  s_log.Write(level, nullptr, "{0}", entry->message);
}

// Each message is compressed with a quarter of a megabyte of its own. By default the heap gives that back to the system
// every time, which costs more than all the rest.
void SetUpLibrary() {
  mallopt(M_MMAP_THRESHOLD, 4 << 20);
  mallopt(M_TRIM_THRESHOLD, 64 << 20);
  gpr_set_log_function(&WriteLog);
}

std::shared_ptr<grpc::Channel> MakeChannel(std::string address) {
  static std::once_flag s_once;
  std::call_once(s_once, SetUpLibrary);
  const bool isNear = DistanceTo(address) != Distance::Internet;
  const bool isSecure = address.starts_with("https://") || address.starts_with("wss://");
  if (const auto scheme = address.find("://"); scheme != std::string::npos) address.erase(0, scheme + 3);
  address.resize(std::min(address.find('/'), address.size()));  // A path would count as a part of the name.
  grpc::ChannelArguments arguments;
  arguments.SetMaxReceiveMessageSize(kLargestReceivedMessage);
  arguments.SetInt(GRPC_ARG_ENABLE_HTTP_PROXY, isNear ? 0 : 1);  // The environment's doesn't lead there.
  // The client itself opens a new call after a failed one. The library's own retries end the program when something on
  // the way, such as a hotel's login page, answers without a status of the call.
  arguments.SetInt(GRPC_ARG_ENABLE_RETRIES, 0);
  // The client itself decides when to try again: after a long outage the library would wait for minutes.
  arguments.SetInt(GRPC_ARG_INITIAL_RECONNECT_BACKOFF_MS, kLongestReconnectPause);
  arguments.SetInt(GRPC_ARG_MAX_RECONNECT_BACKOFF_MS, kLongestReconnectPause);
  arguments.SetInt(GRPC_ARG_MIN_RECONNECT_BACKOFF_MS, kLongestConnecting);
  arguments.SetInt(GRPC_ARG_DNS_ARES_QUERY_TIMEOUT_MS, kLongestConnecting);
  // A connection that gets no sign of life for what it has sent is given up. Otherwise logins would go on waiting on it
  // after a long outage, because the system repeats its packets ever more seldom.
  arguments.SetInt(GRPC_ARG_KEEPALIVE_TIME_MS, kSilenceThatServersAllow);
  arguments.SetInt(GRPC_ARG_KEEPALIVE_TIMEOUT_MS, kLongestUnansweredTime);
  // Servers allow few calls on a line. Clients in one process, as in tests, would share theirs.
  arguments.SetInt(GRPC_ARG_USE_LOCAL_SUBCHANNEL_POOL, 1);
  return grpc::CreateCustomChannel(address, isSecure ? grpc::SslCredentials({}) : grpc::InsecureChannelCredentials(),
                                   arguments);
}

grpc::ByteBuffer ToBuffer(const CallFrame& frame) {
  const grpc::Slice slice(protomodel::Serialize(frame));
  return {&slice, 1};
}

CallFrame ToFrame(const grpc::ByteBuffer& buffer) {
  grpc::Slice slice;
  if (!buffer.TrySingleSlice(&slice).ok() && !buffer.DumpToSingleSlice(&slice).ok())
    throw FormatException("The message can't be unpacked.");
  return protomodel::Parse<CallFrame>({reinterpret_cast<const char*>(slice.begin()), slice.size()});
}

}  // namespace

// One thread that ends the operations of all calls.
struct GrpcQueue {
  explicit GrpcQueue(std::string address_) : address(std::move(address_)) {}
  ~GrpcQueue() {
    {
      std::unique_lock lock(mutex);
      idle.wait(lock, [this] { return calls == 0; });
    }
    queue.Shutdown();
    thread.join();
  }
  void Run();

  // While the server's name can't be found, the library asks for it ever more seldom, in the end every two minutes. A
  // new channel asks at once. One that has connected knows the addresses, and keeps them.
  void PrepareToConnect() {
    if (!hasConnected && channel->GetState(false) == GRPC_CHANNEL_TRANSIENT_FAILURE) {
      channel = MakeChannel(address);
      stub = grpc::GenericStub(channel);
    }
    grpc::experimental::ChannelResetConnectionBackoff(channel.get());
  }

  const std::string address;
  std::shared_ptr<grpc::Channel> channel = MakeChannel(address);
  grpc::GenericStub stub{channel};
  std::atomic<bool> hasConnected = false;
  grpc::CompletionQueue queue;
  std::mutex mutex;
  std::condition_variable idle;
  int calls = 0;
  std::thread thread{[this] { Run(); }};
};

// Each operation under way holds the call. At any time there is at most one of each kind.
class GrpcCall final : public std::enable_shared_from_this<GrpcCall> {
 public:
  struct Operation {
    std::shared_ptr<GrpcCall> call;
    void (GrpcCall::*end)(bool isOk);
  };

  GrpcCall(GrpcQueue& queue, const std::string& method) : _queue(queue) {
    const std::lock_guard lock(_queue.mutex);
    ++_queue.calls;
    _context.set_compression_algorithm(GRPC_COMPRESS_GZIP);
    _stream = _queue.stub.PrepareCall(&_context, method, &_queue.queue);
  }
  ~GrpcCall() {
    const std::lock_guard lock(_queue.mutex);
    if (--_queue.calls == 0) _queue.idle.notify_all();
  }

  void Start() { _stream->StartCall(Ending(&GrpcCall::OnStarted)); }

  // Compressing is left to the queue's thread, which the alarm wakes. Its time lies in the past, so that it goes off at
  // once: the library's timers sleep until a time of day, and the clock may be set back meanwhile.
  void Write(std::vector<CallFrame> frames) {
    const std::lock_guard lock(_mutex);
    std::move(frames.begin(), frames.end(), std::back_inserter(_outgoing));
    if (!_canWrite || _isWriting || _isAlarmSet) return;
    _isAlarmSet = true;
    _alarm.Set(&_queue.queue, gpr_inf_past(GPR_CLOCK_MONOTONIC), Ending(&GrpcCall::OnWoken));
  }

  GrpcStream::Progress TakeProgress() {
    if (!_hasProgress.exchange(false)) return {};
    const std::lock_guard lock(_mutex);
    _unreadBytes = 0;
    return std::exchange(_progress, {});
  }

  std::vector<CallFrame> Cancel() {
    _context.TryCancel();
    const std::lock_guard lock(_mutex);
    std::vector<CallFrame> rest(std::make_move_iterator(_outgoing.begin()), std::make_move_iterator(_outgoing.end()));
    _outgoing.clear();
    return rest;
  }

 private:
  void Change(bool& flag, bool value) {
    const std::lock_guard lock(_mutex);
    flag = value;
  }

  void* Ending(void (GrpcCall::*end)(bool)) { return new Operation{shared_from_this(), end}; }

  // On the queue's thread:

  void OnStarted(bool isOk) {
    if (!isOk) return Finish();
    _queue.hasConnected = true;
    _isReading = true;
    _stream->Read(&_incoming, Ending(&GrpcCall::OnRead));
    Change(_canWrite, true);
    WriteNext();
  }

  void OnRead(bool isOk) {
    if (!isOk) {
      _isReading = false;
      if (!_isWriting) Finish();
      return;
    }
    try {
      auto frame = ToFrame(_incoming);
      if (!Keep(std::move(frame), _incoming.Length())) _context.TryCancel();
    } catch (const FormatException&) {
      s_log.Error(std::current_exception(), "An exception occurred during ReceiveMessage");
    }
    _stream->Read(&_incoming, Ending(&GrpcCall::OnRead));
  }

  // Returns false when too much waits for the main thread already.
  bool Keep(CallFrame frame, std::size_t size) {
    constexpr std::size_t kBytesBesideContent = 256;
    const std::lock_guard lock(_mutex);
    _unreadBytes += size + kBytesBesideContent;
    if (_unreadBytes > kMostUnreadBytes) return false;
    _progress.received.push_back(std::move(frame));
    _hasProgress = true;
    return true;
  }

  void OnWoken(bool) {
    Change(_isAlarmSet, false);
    WriteNext();
  }

  void OnWritten(bool isOk) {
    Change(_isWriting, false);
    if (!isOk) Change(_canWrite, false);  // the reader hears why
    if (_isReading)
      WriteNext();
    else
      Finish();
  }

  void WriteNext() {
    std::unique_lock lock(_mutex);
    if (!_canWrite || _isWriting || !_isReading || _outgoing.empty()) return;
    const auto frame = std::move(_outgoing.front());
    _outgoing.pop_front();
    _isWriting = true;
    lock.unlock();
    _stream->Write(ToBuffer(frame), Ending(&GrpcCall::OnWritten));
  }

  void Finish() {
    Change(_canWrite, false);
    _stream->Finish(&_status, Ending(&GrpcCall::OnFinished));
  }

  void OnFinished(bool) {
    const std::lock_guard lock(_mutex);
    _progress.hasEnded = true;
    _progress.reason = _status.error_message();
    _hasProgress = true;
  }

  GrpcQueue& _queue;
  grpc::ClientContext _context;
  std::unique_ptr<grpc::GenericClientAsyncReaderWriter> _stream;
  grpc::Status _status;

  // Only the queue's thread uses these.
  grpc::ByteBuffer _incoming;
  bool _isReading = false;

  std::mutex _mutex;
  std::deque<CallFrame> _outgoing;
  GrpcStream::Progress _progress;
  std::size_t _unreadBytes = 0;
  std::atomic<bool> _hasProgress = false;
  bool _canWrite = false;  // these are changed on the queue's thread only, but for the alarm
  bool _isWriting = false;
  bool _isAlarmSet = false;
  grpc::Alarm _alarm;
};

void GrpcQueue::Run() {
  void* tag = nullptr;
  for (bool isOk = false; queue.Next(&tag, &isOk);) {
    const std::unique_ptr<GrpcCall::Operation> operation(static_cast<GrpcCall::Operation*>(tag));
    ((*operation->call).*operation->end)(isOk);
  }
}

}  // namespace detail

void GrpcStream::Write(std::vector<CallFrame> frames) { _call->Write(std::move(frames)); }
GrpcStream::Progress GrpcStream::TakeProgress() { return _call->TakeProgress(); }
std::vector<CallFrame> GrpcStream::Cancel() { return _call->Cancel(); }

GrpcChannel::GrpcChannel(const std::string& address) : _queue(std::make_unique<detail::GrpcQueue>(address)) {}
GrpcChannel::~GrpcChannel() = default;

std::unique_ptr<GrpcStream> GrpcChannel::Open(const std::string& method) {
  _queue->PrepareToConnect();
  const auto call = std::make_shared<detail::GrpcCall>(*_queue, method);
  call->Start();
  return std::make_unique<GrpcStream>(call);
}

}  // namespace game
