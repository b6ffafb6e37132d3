/*
 * Looks a parcel up by its id among the new ones and hands it to ProcessParcel, which first moves
 * it to the old ones and then grants its items. An id that isn't new grants nothing, whether it is
 * old or unknown.
 */
#include "meta/rules/mail_ops.h"

#include "framework/logging/log_manager.h"
#include "meta/rules/item_effects.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using ReadResult = protomodel::rpc::MarkMailAsReadResponse::Result;

const LoggerOf<MailOps> s_log;

}  // namespace

MailOps::Reading MailOps::MarkAsRead(std::string_view id, Profile& profile, const Config& config) {
  if (!profile.mailbox) {
    s_log.Error("MailOps.MarkAsRead: mailbox is null");
    return {ReadResult::Failed, {}};
  }
  if (const auto& parcel = profile.mailbox->new_.Get(id)) return ProcessParcel(*parcel, profile, config);
  return {profile.mailbox->old.Find(id) ? ReadResult::AlreadyRead : ReadResult::NoSuchParcel, {}};
}

// Takes the parcel by value: a reference into new_ could dangle after the removal, while id and
// items are still needed.
MailOps::Reading MailOps::ProcessParcel(protomodel::player::mail::Parcel parcel, Profile& profile,
                                        const Config& config) {
  auto& mailbox = profile.mailbox.Set();
  mailbox.new_.Remove(parcel.id);
  // The parcel has left the new ones by now, so a duplicate of an old one grants nothing and
  // doesn't come up again.
  if (mailbox.old.Find(parcel.id)) {
    s_log.Error("MailOps.ProcessParcel: parcel {0} was read before", parcel.id);
    return {ReadResult::AlreadyRead, {}};
  }
  mailbox.old.Set(parcel.id, parcel);
  return {ReadResult::Success, GrantItems(parcel.items, profile, config)};
}

}  // namespace game
