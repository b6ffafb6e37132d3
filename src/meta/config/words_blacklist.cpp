/*
 * Splits a text file into words, in file order and with duplicates kept, and turns what is thrown
 * on the way into a log entry.
 */
#include "meta/config/words_blacklist.h"

#include <sstream>

#include "framework/logging/log_manager.h"
#include "platform/storage/files.h"

namespace game {
namespace {

const LoggerOf<class WordsBlacklistConfig> s_log;

}  // namespace

std::vector<std::string> LoadWordsBlacklist(const std::filesystem::path& file) {
  std::vector<std::string> words;
  try {
    std::istringstream lines(ReadFile(file));
    for (std::string word; std::getline(lines, word);) {
      // Windows line ends leave a carriage return here; it goes first, so that a blank line counts
      // as empty.
      if (word.ends_with('\r')) word.pop_back();
      if (!word.empty()) words.push_back(std::move(word));
    }
  } catch (...) {
    s_log.Error(std::current_exception(), "There is no words blacklist");
  }
  return words;
}

}  // namespace game
