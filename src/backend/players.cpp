#include "backend/players.h"

#include <algorithm>
#include <fstream>
#include <nlohmann/json.hpp>
#include <utility>
#include <vector>

#include "framework/logging/log_manager.h"
#include "framework/storage/base64.h"
#include "meta/rules/lists.h"
#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/guid.h"
#include "platform/storage/files.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/clock.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using protomodel::rpc::ClientInfo;
using protomodel::rpc::LoginResponse;

const LoggerOf<Players> s_log;
constexpr auto kInvitations = "invitations";
constexpr auto kOpening = "opening";
constexpr auto kNotes = "notes";  // what an account's file holds beside a login's answer

using Json = nlohmann::ordered_json;

// Collects, by their paths, the fields that only the first of two objects has, and lists of which the second has
// another part.
void CollectForeign(const Json& all, const Json& known, const Json::json_pointer& place, Json& foreign) {
  for (const auto& [name, value] : all.items()) {
    const auto field = place / name;
    const auto same = known.find(name);
    if (same == known.end())
      foreign[field.to_string()] = {{"all", value}};
    else if (value.is_object() && same->is_object())
      CollectForeign(value, *same, field, foreign);
    else if (value.is_array() && value != *same)
      foreign[field.to_string()] = {{"all", value}, {"known", *same}};
  }
}

// Adds them again. Those of an entry that has gone meanwhile would bring it back, and those of a list that has changed
// would undo that. They are dropped.
void AddForeign(const Json& foreign, Json& account) {
  for (const auto& [path, value] : foreign.items()) {
    const Json::json_pointer field(path);
    if (!account.contains(field.parent_pointer())) continue;
    const auto now = account.contains(field) ? account[field] : Json();
    if (now == value.value("known", Json())) account[field] = value["all"];
  }
}

constexpr std::size_t kMostNotedAnswers = 16;      // more calls are never under way when a backend ends
constexpr std::size_t kMostNotedBytes = 64 << 10;  // of all; a hundred crates opened at once take ten thousand

Json NotesOf(const std::deque<AnsweredCall>& answers) {
  auto notes = Json::array();
  std::size_t left = kMostNotedBytes;
  for (auto answer = answers.rbegin(); answer != answers.rend() && notes.size() < kMostNotedAnswers; ++answer) {
    if (!answer->isNoted || answer->response.size() > left) continue;
    left -= answer->response.size();
    notes.insert(notes.begin(), Json{{"key", answer->key}, {"response", ToBase64(answer->response)}});
  }
  return notes;
}

Json NotesOf(const Player& player) {
  return {{"season", player.season.id},
          {"seasonEnd", player.season.end},
          {"endedSeason", player.endedPass.season.id},
          {"endedSeasonEnd", player.endedPass.season.end},
          {"endedPass", Json::parse(protomodel::ToJson(player.endedPass.pass))},
          {"lastSeason", Json::parse(protomodel::ToJson(player.lastSeason))},
          {"eventPasses", player.eventPasses},
          {"eventStarts", player.eventStarts},
          {"lostSince", player.lostSince},
          {"match", Json::parse(protomodel::ToJson(player.match.state))},
          {"deviceOfMatch", Json::parse(protomodel::ToJson(player.match.device.value_or(ClientInfo())))},
          {"ticket", player.ticket},
          {"answers", NotesOf(player.answers)}};
}

void Read(const Json& note, std::deque<AnsweredCall>& answers) {
  for (const auto& answer : note) answers.push_back({answer.at("key"), FromBase64(answer.at("response")), true});
}
template <protomodel::IsMessage M>
void Read(const Json& note, M& message) {
  message = protomodel::FromJson<M>(note.dump(), true);
}
template <protomodel::IsMessage M>
void Read(const Json& note, std::optional<M>& message) {
  if (!note.empty()) Read(note, message.emplace());
}
template <class T>
void Read(const Json& note, T& value) {
  value = note.get<T>();
}

// A note that another version has written in its own way is passed over, and costs nobody the account.
template <class T>
void ReadNote(const Json& notes, const char* name, T& value) {
  if (const auto note = notes.find(name); note != notes.end()) CallSafely([&] { Read(*note, value); });
}

Player ReadAccount(const std::filesystem::path& file) {
  auto all = Json::parse(ReadFile(file));
  const auto notes = all.value(kNotes, Json::object());
  all.erase(kNotes);
  const auto text = all.dump();
  LoginResponse account;
  auto foreign = Json::object();
  try {
    account = protomodel::FromJson<LoginResponse>(text);
  } catch (const FormatException&) {  // Only then can there be anything foreign, and the search for it takes its time.
    account = protomodel::FromJson<LoginResponse>(text, true);
    CollectForeign(all, Json::parse(protomodel::ToJson(account)), Json::json_pointer(), foreign);
  }
  if (account.playerId != file.stem().string() || account.secret.empty() || !account.profile)
    throw FormatException("An account has the id that its file is named after, a secret and a profile.");
  Player player{
      .id = account.playerId,
      .secret = account.secret,
      .profile = *account.profile,
      .boundNetwork = account.boundNetwork.OrEmpty(),
      .lastSeen = account.time != 0 ? account.time : account.profile->Modified()};  // as earlier versions had it
  ReadNote(notes, "season", player.season.id);
  ReadNote(notes, "seasonEnd", player.season.end);
  ReadNote(notes, "endedSeason", player.endedPass.season.id);
  ReadNote(notes, "endedSeasonEnd", player.endedPass.season.end);
  ReadNote(notes, "endedPass", player.endedPass.pass);
  ReadNote(notes, "lastSeason", player.lastSeason);
  ReadNote(notes, "eventPasses", player.eventPasses);
  ReadNote(notes, "eventStarts", player.eventStarts);
  ReadNote(notes, "lostSince", player.lostSince);
  ReadNote(notes, "match", player.match.state);
  ReadNote(notes, "deviceOfMatch", player.match.device);
  ReadNote(notes, "ticket", player.ticket);
  ReadNote(notes, "answers", player.answers);
  CollectForeign(notes, NotesOf(player), Json::json_pointer() / kNotes, foreign);
  if (!foreign.empty()) player.foreignFields = foreign.dump();
  return player;
}

std::string OpeningIn(const std::filesystem::path& folder) {
  try {
    return ReadFile(folder / kOpening);
  } catch (const FileException&) {
    return "";
  }
}

}  // namespace

std::int64_t Now() { return protomodel::DeviceNow(); }

// Others read the time of the last change as that when he was last there. Their own actions can change his profile too.
protomodel::player::ProfilePreview Preview(const Player& player) {
  auto preview = PreviewOf(player.profile, Now());
  preview.modified = player.lastSeen;
  return preview;
}

Players::Players(std::filesystem::path folder) : _folder(std::move(folder)) {
  create_directories(_folder);
  _opening = OpeningIn(_folder);
  Read();
}

void Players::Claim() {
  _isClaimed = false;  // If something fails, the next one tries again.
  auto opening = NewGuid();
  ReplaceFile(_folder / kOpening, opening);
  _opening = std::move(opening);
  Read();
  _isClaimed = true;
}

void Players::Read() {
  _players.clear();
  _damaged.clear();
  for (const auto& entry : std::filesystem::directory_iterator(_folder)) {
    if (entry.path().extension() != ".json") continue;
    try {
      auto& player = _players.emplace(entry.path().stem(), ReadAccount(entry.path())).first->second;
      // The end of a backend ends its battles, which costs nobody anything but those who had left before.
      if (player.lostSince == 0 && !player.match.IsLeft()) player.match = {};
    } catch (const std::exception&) {
      s_log.Error(std::current_exception(), "The account in {0} is damaged and is skipped", entry.path().string());
      _damaged.insert(entry.path().stem());
    }
  }
  {
    const std::lock_guard lock(_mutexOfSecrets);
    _secrets.clear();
    for (const auto& [id, player] : _players) _secrets[id] = player.secret;
  }
  ForgetLostFriends();
  ReadInvitations();
  SettleFriendships();
}

bool Players::AreOpenElsewhere() const {
  const auto opening = OpeningIn(_folder);
  return !opening.empty() && opening != _opening;
}

std::optional<std::string> Players::SecretOf(const std::string& id) const {
  const std::lock_guard lock(_mutexOfSecrets);
  const auto found = _secrets.find(id);
  return found != _secrets.end() ? std::optional(found->second) : std::nullopt;
}

// Friends whose accounts are deleted can't be shown any more, and would still count.
void Players::ForgetLostFriends() {
  for (auto& [id, player] : _players) {
    auto& friends = player.profile.gameInfo.Set().friends;
    std::vector<std::string> lost;
    for (const auto& [other, since] : friends)
      if (!Find(other) && !IsDamaged(other)) lost.emplace_back(other);
    for (const auto& other : lost) friends.Remove(other);
  }
}

// The backend, or the power, may have ended when only one of the two accounts was saved. Between those who have just
// become friends there is still an invitation, and between those who have just parted there is none. That may be
// another when it ends again, so the accounts are saved now.
void Players::SettleFriendships() {
  std::set<const Player*> changed;
  for (auto& [id, player] : _players) {
    std::vector<std::string> former;
    for (const auto& [other, entry] : player.profile.gameInfo.Set().friends) {
      auto* const found = Find(other);
      if (!found || found->profile.gameInfo.OrEmpty().friends.Find(id)) continue;
      if (std::erase(found->invitations, id) + std::erase(player.invitations, other) == 0) {
        former.emplace_back(other);
        changed.insert(&player);
        continue;
      }
      auto& own = found->profile.gameInfo.Set().friends[id].Set();
      own.id = id;
      own.since = entry->since;
      changed.insert(found);
    }
    for (const auto& other : former) player.profile.gameInfo->friends.Remove(other);
  }
  for (const auto* const player : changed) CallSafely([&] { Save(*player); });
}

// A line for each: who is invited, and by whom.
void Players::ReadInvitations() {
  std::ifstream file(_folder / kInvitations);
  for (std::string invited, sender; file >> invited >> sender;)
    if (auto* const player = Find(invited);
        player && Find(sender) && !player->profile.gameInfo.OrEmpty().friends.Find(sender))
      AddOnce(sender, player->invitations);
}

void Players::SaveInvitations() const {
  if (AreOpenElsewhere()) return;
  std::string text;
  for (const auto& [id, player] : _players)
    for (const auto& sender : player.invitations) text += Format("{0} {1}\n", id, sender);
  ReplaceFile(_folder / kInvitations, text);
}

Player& Players::Create(Profile profile) {
  const std::string id = profile.Id();
  auto& player = _players[id] = {.id = id, .secret = NewGuid(), .profile = std::move(profile), .lastSeen = Now()};
  Save(player);
  const std::lock_guard lock(_mutexOfSecrets);
  _secrets[id] = player.secret;
  return player;
}

Player* Players::Find(const std::string& id) {
  const auto found = _players.find(id);
  return found != _players.end() ? &found->second : nullptr;
}

Player* Players::FindByNetwork(const protomodel::social::SocialNetwork& network) {
  for (auto& [id, player] : _players) {
    const auto& bound = player.boundNetwork;
    if (!bound.id.empty() && !player.isDeleted && bound.networkType == network.networkType && bound.id == network.id)
      return &player;
  }
  return nullptr;
}

// What is left of the file may still name it.
bool Players::IsDamaged(const protomodel::social::SocialNetwork& network) const {
  return std::ranges::any_of(_damaged, [&](const std::string& id) {
    const auto file = _folder / (id + ".json");
    return exists(file) && ReadFile(file).find(Json(std::string(network.id)).dump()) != std::string::npos;
  });
}

void Players::Keep(Player& player) const {
  player.profile.info.Set().modified = Now();
  Save(player);
}

void Players::Save(const Player& player) const {
  if (player.isDeleted || AreOpenElsewhere()) return;
  LoginResponse account;
  account.playerId = player.id;
  account.secret = player.secret;
  account.profile = player.profile;
  account.time = player.lastSeen;
  if (!player.boundNetwork.id.empty()) account.boundNetwork = player.boundNetwork;
  auto all = Json::parse(protomodel::ToJson(account));
  all[kNotes] = NotesOf(player);
  if (!player.foreignFields.empty()) AddForeign(Json::parse(player.foreignFields), all);
  ReplaceFile(_folder / (player.id + ".json"), all.dump(1));
}

void Players::Delete(Player& player) {
  player.secret = NewGuid();
  player.isDeleted = true;
  {
    const std::lock_guard lock(_mutexOfSecrets);
    _secrets.erase(player.id);
  }
  DeleteFile(_folder / (player.id + ".json"));
}

}  // namespace game
