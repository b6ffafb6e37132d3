#include "features/purchases/mail.h"

#include <algorithm>

#include "features/purchases/parcel_reports.h"
#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/config/config.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"

namespace game::purchases {
namespace {

using protomodel::player::mail::Mailbox;
using protomodel::player::mail::Parcel;
using protomodel::player::mail::ParcelType;

const LoggerOf<MailProcessor> s_log;

std::vector<ParcelPtr> UnreadParcels() {
  std::vector<ParcelPtr> parcels;
  const auto profile = MetaServer::Profile();
  for (const auto& [id, parcel] : profile->mailbox.OrEmpty().new_) parcels.push_back(parcel.Hold());
  return parcels;
}

bool WasRead(const std::string& id) { return MetaServer::Profile()->mailbox.OrEmpty().old.Find(id) != nullptr; }

// Reading a parcel gives its goods. From then on it is kept on the device until the player has seen them, because the
// client may end before, or another screen may come between.
std::string HandKey() { return KeyOfPlayer("ParcelsInHand"); }

Mailbox ParcelsInHand() {
  const auto json = PlayerPrefs::GetString(HandKey());
  if (json.empty()) return {};
  try {
    return protomodel::FromJson<Mailbox>(json, true);
  } catch (const FormatException& error) {
    s_log.Warning("The parcels in hand can't be read: {0}", error.what());
    return {};
  }
}

void Keep(const Mailbox& hand) {
  PlayerPrefs::SetString(HandKey(), protomodel::ToJson(hand));
  PlayerPrefs::Save();
}

bool IsLeaderboardMail(const Parcel& parcel) { return parcel.type == ParcelType::EventLeaderboard; }

// The items of these parcels are in the profile already when they arrive.
bool ShowsItsOwnItems(ParcelType type) {
  using enum ParcelType;
  constexpr ParcelType kTypes[] = {XsollaPurchase, Yoomoney,     Steam,          DefaultStorePurchase,
                                   ReceivedOffer,  TapJoyReward, AghanimPurchase};
  return std::ranges::count(kTypes, type) > 0;
}

// These come of what the player does in the client, on whatever screen he is.
bool IsPurchase(ParcelType type) {
  using enum ParcelType;
  return type == DefaultStorePurchase || type == ReceivedOffer || type == TapJoyReward;
}

// When nobody has seen the answer, the goods are those that the parcel names.
Task<Rewards<bool>> Read(ParcelPtr parcel) {
  Rewards<bool> reading{{false, Verdict::Unknown}, {}};
  if (!WasRead(parcel->id)) {
    auto hand = ParcelsInHand();
    hand.new_.Set(parcel->id, *parcel);
    Keep(hand);
    reading = co_await MetaServer::MarkMailAsRead(parcel->id);
  }
  if (reading.result.verdict == Verdict::Unknown && WasRead(parcel->id)) {
    reading.result = true;
    if (!ShowsItsOwnItems(parcel->type)) reading.items = ItemParser::Parse(parcel->items, *MetaServer::Config());
  }
  co_return reading;
}

}  // namespace

ParcelPtr MailGetter::Next(bool isLeaderboard) const {
  const auto hand = ParcelsInHand();
  for (const auto& [id, parcel] : hand.new_)
    if (IsLeaderboardMail(*parcel) == isLeaderboard && WasRead(id)) return parcel.Hold();
  const auto parcels = UnreadParcels();
  for (const auto& parcel : parcels) {
    const auto supersedes = [&](const ParcelPtr& other) {
      return !parcel->streamId.empty() && other->streamId == parcel->streamId && other->timestamp > parcel->timestamp;
    };
    if (IsLeaderboardMail(*parcel) == isLeaderboard && !_claimed->contains(parcel->id) &&
        std::ranges::none_of(parcels, supersedes))
      return parcel;
  }
  return nullptr;
}

ParcelPtr MailGetter::TryGetLatestPurchase() {
  ParcelPtr latest;
  for (const auto& parcel : UnreadParcels())
    if (IsPurchase(parcel->type) && !_claimed->contains(parcel->id) &&
        (!latest || parcel->timestamp >= latest->timestamp))
      latest = parcel;
  return latest;
}

Task<Items> MailProcessor::ProcessParcelLogicalOnClaim(ParcelPtr parcel) {
  auto items = ShowsItsOwnItems(parcel->type) ? ItemParser::Parse(parcel->items, *MetaServer::Config()) : Items();
  try {
    if (!WasRead(parcel->id)) ReportPurchase(*parcel, items);
  } catch (...) {
    s_log.Error(std::current_exception(), "The purchase in the parcel {0} can't be reported", parcel->id);
  }
  const auto reading = co_await Read(parcel);
  if (reading.result) items.insert(items.end(), reading.items.begin(), reading.items.end());
  co_return items;
}

void MailProcessor::ProcessParcelAsap(const Parcel& parcel) {
  try {
    const auto offerId = BoughtOfferId(parcel);
    if (MetaServer::Config()->TryGetOfferConfig(offerId)) MetaServer::Raise<OfferPurchaseEvent>(offerId);
  } catch (...) {
    s_log.Error(std::current_exception(), "Error on attempt to ProcessParcelAsap from the mail");
  }
}

void MailFacade::Initialize() {
  MetaServer::Subscribe<NewMailEvent>(this, [](const NewMailEvent& event) {
    if (const auto parcel = MetaServer::Profile()->mailbox.OrEmpty().new_.Get(event.parcelId).Hold())
      MailProcessor::ProcessParcelAsap(*parcel);
  });
}

Task<IMailFacade::ProcessedMail> MailFacade::TryProcessNextNonLeaderboardMail() {
  return Claim(_mailGetter->TryGetNextNonLeaderboardMail());
}

Task<IMailFacade::ProcessedMail> MailFacade::TryProcessLatestPurchase() {
  return Claim(_mailGetter->TryGetLatestPurchase());
}

// Reading the parcel grants the leaderboard's rewards, so there is something to show only once the backend has agreed.
Task<IMailFacade::ProcessedMail> MailFacade::TryProcessNextLeaderboardMail() {
  const auto parcel = _mailGetter->TryGetNextLeaderboardMail();
  if (!parcel) co_return ProcessedMail();
  _mailGetter->MarkAsClaimed(parcel->id);
  auto reading = co_await Read(parcel);
  co_return reading.result ? ProcessedMail{parcel, std::move(reading.items)} : ProcessedMail();
}

// A parcel that the backend fails to mark as read would otherwise be shown and reported again and again.
Task<IMailFacade::ProcessedMail> MailFacade::Claim(ParcelPtr parcel) {
  if (!parcel) co_return ProcessedMail();
  _mailGetter->MarkAsClaimed(parcel->id);
  auto items = co_await MailProcessor::ProcessParcelLogicalOnClaim(parcel);
  // A gift that couldn't be read has given nothing yet. It comes with the next start, and its letter with it.
  const bool hasFailed = items.empty() && !WasRead(parcel->id) && parcel->type != ParcelType::TextNotification;
  co_return hasFailed ? ProcessedMail() : ProcessedMail{parcel, std::move(items)};
}

void MailFacade::MarkAsShown(const Parcel& parcel) {
  auto hand = ParcelsInHand();
  if (hand.new_.Remove(parcel.id)) Keep(hand);
}

void RegisterMail(ContainerBuilder& builder) {
  builder.Register<MailGetter>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<MailFacade>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::purchases
