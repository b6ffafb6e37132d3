/*
 * Turns a folder of JSON files into one configuration and hands it out to clients in sections.
 * Loading merges the files, fills in ids and availability, moves the pass seasons to the present
 * and indexes the quests' steps. ConfigSections then serializes each section by itself and hashes
 * the result, so a client that sends the hashes it has receives only the other sections. Sections
 * don't follow later changes to the configuration, as they are built once in the constructor.
 */
#include "backend/game_content.h"

#include <openssl/sha.h>

#include <algorithm>
#include <limits>
#include <nlohmann/json.hpp>
#include <set>
#include <vector>

#include "framework/storage/base64.h"
#include "meta/config/config_id.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"
#include "protomodel/all_messages.h"
#include "protomodel/clock.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using protomodel::Map;
using protomodel::Part;
using protomodel::rpc::GetConfigRequest;
using protomodel::rpc::GetConfigResponse;

// SHA-256 of the message, as Base64 or as 64 lowercase hexadecimal digits.
std::string HashOf(std::string_view message, bool isInBase64) {
  std::string digest(SHA256_DIGEST_LENGTH, '\0');
  SHA256(reinterpret_cast<const unsigned char*>(message.data()), message.size(),
         reinterpret_cast<unsigned char*>(digest.data()));
  if (isInBase64) return ToBase64(digest);
  std::string digits;
  // The cast keeps bytes from 0x80 on from counting as negative where char is signed. A byte of 10
  // gives "0a".
  for (const char byte : digest) digits += Format("{0:x2}", static_cast<unsigned char>(byte));
  return digits;
}

// The end of the recursion: numbers, texts and whatever else has no overload below stay as they
// are.
template <class T>
void Complete(T&) {}
// Declared ahead because the containers below call it. Without this their messages would silently
// go to the empty version above.
template <protomodel::IsMessage M>
void Complete(M& message);
template <class T>
void Complete(Part<T>& part) {
  if (part) Complete(*part);
}
template <class T>
void Complete(std::vector<Part<T>>& parts) {
  for (auto& part : parts) Complete(part);
}
template <class K, class T>
void Complete(Map<K, Part<T>>& parts) {
  for (auto& [key, part] : parts) {
    // In {"cards": {"tank": {}}} the card gets the id "tank". An id that is written out stays, and
    // maps with other keys are passed over.
    if constexpr (std::is_same_v<K, std::string> && requires { part->id = key; })
      if (part->id.empty()) part->id = key;
    Complete(part);
  }
}

// Fills in what would stand the same in every entry.
template <protomodel::IsMessage M>
void Complete(M& message) {
  // Applies only if the whole window is missing. One that is there in part isn't touched.
  if constexpr (requires { message.availabilityParameters.Set(); })
    if (!message.availabilityParameters)
      message.availabilityParameters.Set().endTime = std::numeric_limits<std::int64_t>::max();
  if constexpr (requires { M::VisitFields([](int, std::string_view, auto) {}); })
    M::VisitFields([&](int, std::string_view, auto field) { Complete(message.*field); });
}

// What a message's parser says of text that isn't JSON names no line.
std::string WhatIsWrongIn(const std::string& text, const FormatException& error) {
  // Parses the text a second time, for the syntax alone. If that succeeds, the fault lies in the
  // content and the first error stands.
  try {
    ParseJson(text);
  } catch (const FormatException& syntaxError) {
    return syntaxError.Message();
  }
  return error.Message();
}

}  // namespace

bool MoveSeasons(Config& config, std::int64_t now) {
  std::int64_t begin = std::numeric_limits<std::int64_t>::max();
  std::int64_t end = 0;
  for (const auto& [id, season] : config.battlePasses) {
    begin = std::min(begin, season->startTime);
    end = std::max(end, season->endTime);
  }
  // Without seasons, end is 0 and begin the largest number, which ends here too. Past this point
  // the dividend below can't be negative.
  if (end <= begin || now < begin) return false;
  bool isMoved = false;
  for (auto& [id, season] : config.battlePasses) {
    // Take seasons 0 to 10 and 10 to 20, a round of 20. At 25 the first gives (25 - 10 + 20) / 20
    // = 1 and moves to 20 to 30, the second gives 25 / 20 = 1 and moves to 30 to 40. At 5 both
    // give 0.
    const auto rounds = (now - season->endTime + end - begin) / (end - begin);
    if (rounds == 0) continue;
    season->startTime += rounds * (end - begin);
    season->endTime += rounds * (end - begin);
    isMoved = true;
  }
  return isMoved;
}

std::filesystem::path GameContentFolder() { return Application::ContentFolder() / "backend"; }

Config LoadGameContent(const std::filesystem::path& folder) {
  // A directory is listed in no particular order. The set sorts the paths, so files are merged in
  // the same order everywhere.
  std::set<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder))
    if (entry.path().extension() == ".json") files.insert(entry.path());

  Config config;
  for (const auto& file : files) {
    const auto text = ReadFile(file);
    try {
      protomodel::Merge(protomodel::Serialize(protomodel::FromJson<Config>(text)), config);
    } catch (const FormatException& error) {
      throw Exception(Format("There is a mistake in {0}: {1}", file.string(), WhatIsWrongIn(text, error)));
    }
  }
  Complete(config);
  MoveSeasons(config, protomodel::DeviceNow());
  // Runs after Complete, so the steps have their ids when they enter the common index.
  const auto addSteps = [&](const auto& quests) {
    for (const auto& [questId, quest] : quests)
      for (const auto& [id, step] : quest->steps) config.questSteps.Set(id, step);
  };
  addSteps(config.quests);
  addSteps(config.dailyQuests);
  return config;
}

ConfigSections::ConfigSections(const Config& config, bool hasOtherHabits) {
  for (const auto id : ConfigId::All()) {
    if (!ConfigId::IsSetByConfigId(config, id) && !hasOtherHabits) continue;
    // A configuration with nothing but this section, so that the messages of several can be merged
    // into one.
    Config section;
    ConfigId::SetByConfigId(section, config, id);
    const auto& message = _messages[std::string(id)] = protomodel::Serialize(section);
    _hashes.Set(id, HashOf(message, hasOtherHabits));
  }
}

const std::string* ConfigSections::Find(const std::string& configId, const std::string& hash) const {
  const auto* const current = _hashes.Find(configId);
  // The constructor fills both maps together, so a listed id has its message. The pointer is valid
  // as long as this object is.
  return current && *current == hash ? &_messages.at(configId) : nullptr;
}

GetConfigResponse ConfigSections::Answer(const GetConfigRequest& request) const {
  GetConfigResponse response;
  response.usedHashesByConfigId = _hashes;
  // Set even if nothing follows, so a client that is up to date gets an empty configuration rather
  // than none.
  response.config.Set();
  for (const auto& [id, hash] : _hashes)
    if (std::ranges::find(request.clientConfigHashes, hash) == request.clientConfigHashes.end())
      protomodel::Merge(_messages.at(id), *response.config);
  return response;
}

}  // namespace game
