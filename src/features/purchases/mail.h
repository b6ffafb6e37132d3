// The services behind ui/routes/mail.h.
#pragma once

#include <set>
#include <string>

#include "meta/events/meta_events.h"
#include "meta/server/of_player.h"
#include "ui/routes/mail.h"

namespace game::purchases {

// Chooses the next parcel.
class MailGetter final : public Implements<IMailGetter> {
 public:
  ParcelPtr TryGetNextNonLeaderboardMail() override { return Next(false); }
  ParcelPtr TryGetNextLeaderboardMail() override { return Next(true); }
  ParcelPtr TryGetLatestPurchase() override;
  bool HasNonLeaderboardMail() override { return Next(false) != nullptr; }
  bool HasLeaderboardMail() override { return Next(true) != nullptr; }

  // The parcel isn't offered again in this run of the client as long as it is unread.
  void MarkAsClaimed(const std::string& parcelId) { _claimed->insert(parcelId); }

 private:
  ParcelPtr Next(bool isLeaderboard) const;

  OfPlayer<std::set<std::string>> _claimed;
};

// Carries out what reading a parcel means for the player.
class MailProcessor {
 public:
  // Reports a purchase to analytics and marks the parcel as read. Gives the items to present: those that a purchase has
  // granted already, and those that reading has added.
  static Task<Items> ProcessParcelLogicalOnClaim(ParcelPtr parcel);
  // Tells the screens at once that an offer has been bought, before its parcel is opened.
  static void ProcessParcelAsap(const protomodel::player::mail::Parcel& parcel);
};

class MailFacade final : public Implements<IMailFacade> {
 public:
  explicit MailFacade(std::shared_ptr<MailGetter> mailGetter) : _mailGetter(std::move(mailGetter)) {}

  void Initialize() override;
  Task<ProcessedMail> TryProcessNextNonLeaderboardMail() override;
  Task<ProcessedMail> TryProcessNextLeaderboardMail() override;
  Task<ProcessedMail> TryProcessLatestPurchase() override;
  void MarkAsShown(const protomodel::player::mail::Parcel& parcel) override;

 private:
  Task<ProcessedMail> Claim(ParcelPtr parcel);

  const std::shared_ptr<MailGetter> _mailGetter;
};

void RegisterMail(ContainerBuilder& builder);

}  // namespace game::purchases
