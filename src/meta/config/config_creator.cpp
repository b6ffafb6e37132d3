/*
 * Runs the external ConfigParser as a child process and reads the configuration that it leaves in
 * its folder. CreateFromText and CreateFromKey differ in their arguments and in whether a source
 * is written first; both go through Create, which puts the former result aside, runs the program
 * and brings that result back after a failure. RunParserProcess passes the child's two streams
 * through an Output each to the console and then takes its exit code. The file names are fixed, so
 * two runs at once would overwrite each other's files.
 */
#include "meta/config/config_creator.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <utility>

#include "meta/config/config_id.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"
#include "protomodel/config/config.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using std::filesystem::path;

// Both go to the program as bare names, which works because it runs with the parser's folder as
// its working directory.
constexpr const char* kTempJsonFilename = "ConfigTemp.json";
constexpr const char* kConfigFilename = "Config.bin";

path ParserIn(const path& directory) {
  switch (Application::Platform()) {
    case RuntimePlatform::Windows: return directory / "windows" / "ConfigParser.exe";
    case RuntimePlatform::MacOS: return directory / "darwin" / "ConfigParser";
    default: return directory / "linux" / "ConfigParser";
  }
}

// One output stream of a child process, passed on line by line.
class Output {
 public:
  explicit Output(void (*write)(std::string_view line)) : _write(write) {
    // With O_CLOEXEC the child keeps only the copies on its standard streams, as dup2 makes those
    // without the flag.
    if (pipe2(_ends, O_CLOEXEC) != 0) throw std::system_error(errno, std::generic_category());
  }
  // A copy would close the same descriptors a second time.
  Output(const Output&) = delete;
  ~Output() {
    CloseWriteEnd();
    close(_ends[0]);
  }

  int ReadEnd() const { return _ends[0]; }
  int WriteEnd() const { return _ends[1]; }
  void CloseWriteEnd() {
    // The -1 marks the end as closed, so the destructor can call this again without harm.
    if (const int end = std::exchange(_ends[1], -1); end >= 0) close(end);
  }

  // Takes what has come. False at the stream's end.
  bool Forward() {
    char part[4096];
    const auto count = read(_ends[0], part, sizeof(part));
    // A signal came before any data, which isn't the stream's end.
    if (count < 0 && errno == EINTR) return true;
    // At the end a line break is added, so that a last line without one is still passed on. From
    // "ab\ncd", "ab" goes out at once and "cd" at the end. Empty lines are dropped.
    _rest += count > 0 ? std::string_view(part, static_cast<std::size_t>(count)) : "\n";
    for (auto end = _rest.find('\n'); end != std::string::npos; end = _rest.find('\n')) {
      if (end > 0) _write(std::string_view(_rest).substr(0, end));
      _rest.erase(0, end + 1);
    }
    return count > 0;
  }

 private:
  void (*const _write)(std::string_view line);
  int _ends[2] = {};
  std::string _rest;
};

pid_t StartProcess(const path& program, const std::vector<std::string>& arguments, const path& directory,
                   const Output& output, const Output& errors) {
  // posix_spawn wants pointers to non-const text but doesn't change it. They point into program
  // and arguments, and a null has to end the list.
  std::vector<char*> texts = {const_cast<char*>(program.c_str())};
  for (const auto& argument : arguments) texts.push_back(const_cast<char*>(argument.c_str()));
  texts.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, output.WriteEnd(), STDOUT_FILENO);
  posix_spawn_file_actions_adddup2(&actions, errors.WriteEnd(), STDERR_FILENO);
  posix_spawn_file_actions_addchdir_np(&actions, directory.c_str());
  pid_t process = 0;
  const int error = posix_spawn(&process, program.c_str(), &actions, nullptr, texts.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  // posix_spawn returns its error and doesn't report it through errno.
  if (error != 0) throw std::system_error(error, std::generic_category(), program.string());
  return process;
}

}  // namespace

bool ConfigCreator::RunParserProcess(const std::vector<std::string>& arguments) const {
  Output output([](std::string_view line) { Console::Log(line); });
  Output errors([](std::string_view line) { Console::Error(line); });
  // The child changes its folder before the program is started, so a relative path would be looked
  // up from the wrong place.
  const auto process = StartProcess(absolute(ParserIn(_parserDirectory)), arguments, _parserDirectory, output, errors);
  // While this process holds a write end, the stream never ends, and the loop below would wait
  // forever.
  output.CloseWriteEnd();
  errors.CloseWriteEnd();

  // Both streams are watched together, since a child that fills one pipe while the other is being
  // read would block. poll skips entries with a negative descriptor, which is how a finished
  // stream drops out.
  pollfd ends[] = {{output.ReadEnd(), POLLIN, 0}, {errors.ReadEnd(), POLLIN, 0}};
  while (ends[0].fd >= 0 || ends[1].fd >= 0) {
    poll(ends, 2, -1);
    if (ends[0].revents && !output.Forward()) ends[0].fd = -1;
    if (ends[1].revents && !errors.Forward()) ends[1].fd = -1;
  }
  int status = 0;
  while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  // A program that was ended by a signal has no exit code and counts as failed.
  return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

std::shared_ptr<ConfigCreator::Config> ConfigCreator::CreateFromText(std::string_view json, bool insensitive) const {
  std::vector<std::string> arguments = {"-f", kTempJsonFilename, kConfigFilename};
  if (insensitive) arguments.insert(arguments.begin(), "-i");
  // The text is written inside Create's try block, so a failure there is logged and gives null as
  // well.
  return Create([&] { ReplaceFile(_parserDirectory / kTempJsonFilename, json); }, std::move(arguments));
}

std::shared_ptr<ConfigCreator::Config> ConfigCreator::CreateFromKey(const std::string& spreadsheetKey) const {
  return Create([] {}, {"-k", spreadsheetKey, kConfigFilename});
}

// The last result stays aside until there is a new one: it must not be taken for that.
std::shared_ptr<ConfigCreator::Config> ConfigCreator::Create(const std::function<void()>& writeSource,
                                                             std::vector<std::string> arguments) const {
  const auto file = _parserDirectory / kConfigFilename;
  const auto former = _parserDirectory / (std::string(kConfigFilename) + ".old");
  std::shared_ptr<Config> config;
  try {
    writeSource();
    if (exists(file)) rename(file, former);
    // If the file is missing or can't be parsed, this throws, config stays null and the former
    // result returns.
    if (RunParserProcess(arguments)) config = std::make_shared<Config>(protomodel::Parse<Config>(ReadFile(file)));
  } catch (...) {
    Console::Exception(std::current_exception());
  }
  // The outcome is settled by now, so errors while tidying up must not throw.
  std::error_code ignored;
  if (config)
    std::filesystem::remove(former, ignored);
  else if (exists(former, ignored))
    rename(former, file, ignored);
  return config;
}

ConfigCreator::Config ConfigCreator::CreateEmpty() {
  // An empty object makes a section present, though without content; one left out would be unset.
  return protomodel::FromJson<Config>(R"({
    "common": {}, "cardsSettings": {}, "deckSettings": {}, "dailyOffersSettings": {}, "dailyQuestSettings": {},
    "matchmakingSettings": {}, "experienceSettings": {}, "generalsSettings": {}, "nicknameSettings": {},
    "customizationSettings": {}})");
}

void ConfigCreator::CopyConfigTo(const path& destination) const {
  // Throws if there is no result yet.
  copy_file(_parserDirectory / kConfigFilename, destination, std::filesystem::copy_options::overwrite_existing);
}

}  // namespace game
