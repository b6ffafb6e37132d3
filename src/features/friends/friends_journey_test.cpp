// Friends, profiles and invitations, with a second player at the same backend.
#include <gmock/gmock.h>

#include <regex>
#include <thread>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/battle_journey.h"
#include "client/testing/call_timeout.h"
#include "client/testing/own_work.h"
#include "client/testing/partner.h"
#include "client/testing/seen_objects.h"
#include "features/friends/friends_list_cacher.h"
#include "features/friends/friends_profile_ui_window.h"
#include "features/friends/friends_recommendation_system.h"
#include "features/friends/hub_slot_state.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/calls/profile_calls.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/profile.h"
#include "ui/routes/social.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

using namespace std::chrono_literals;
using protomodel::rpc::ApplyFriendInviteResponse;

std::string OwnId() { return MetaServer::Profile()->Id(); }

// The parameter chooses the device: each TEST_P runs once as a phone, with true, and once as a
// desktop.
class FriendsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(Options options = {}) {
    options.isPhone = GetParam();
    Start(std::move(options));
    Expect(kMenu);
  }
  // Waits until the popup has gone, so that the next click of a test doesn't meet it.
  void ExpectNotice(const std::string& text) {
    Expect("WarningPopup", text);
    Click("WarningPopup/AcceptButton");
    ExpectGone("WarningPopup");
  }
  // Works from the menu and from the open window alike, since the button is clicked only when
  // another window is on top.
  void OpenTab(const std::string& tab) {
    if (TopWindow() != "FriendsHubUIWindow") Click("FriendsButton");
    Click(tab);
  }
  // Takes the whole way, with the partner's invitation and the player's click on the toast. It
  // ends only when the profile has the friend and the toast has gone, so that it can be called for
  // the next partner at once.
  void BecomeFriends(const Partner& partner) {
    partner.Ask(calls::SendFriendInvite, OwnId());
    Click("Invitation/ApplyButton");
    Until([&] { return MetaServer::Profile()->gameInfo->friends.Find(partner.Id); }, "a friend");
    ExpectGone("Invitation");
  }

  // Given to the backend only by the test that has to write accounts into its folder.
  const TemporaryFolder _data;
};

INSTANTIATE_TEST_SUITE_P(, FriendsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(FriendsJourney, APlayerIsFoundByTagInvitedAndLostAgain) {
  StartInMenu();
  // Held by a pointer, so that the test can end his connection in the middle. His id is copied
  // because it is needed after that.
  auto partner = std::make_unique<Partner>(Settings());
  const auto id = partner->Id;
  OpenTab("InvitationsTab");
  Picture("NobodyYet");
  Click("SearchInputField");
  Type("nobody");
  Click("SearchButton");
  ExpectNotice("No player has this tag.");
  // Switching the tab empties the search field. Without it the tag typed next would be added to
  // "nobody".
  Click("FriendsTab");
  Click("InvitationsTab");

  // Without an answer nobody knows.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::FindPlayerByTag);
  Click("SearchInputField");
  Type(partner->Tag);
  Click("SearchButton");
  // A refused call must not be reported as a tag that nobody has.
  ExpectNotice("That didn't work. Please try again.");
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("FriendsTab");
  Click("InvitationsTab");

  // The window is left before the other player is found.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::FindPlayerByTag);
  Click("SearchInputField");
  Type(partner->Tag);
  Click("SearchButton");
  // The search must have reached the backend before the window closes; otherwise its late answer
  // wouldn't be tested.
  Until([&] { return StandIn().HasMetTrouble(); }, "the search");
  Close();
  Expect(kMenu);
  StandIn().SetTrouble(Backend::Trouble::None);
  // Time for the late answer to arrive. FindPlayerByTag then finds another window on top and must
  // open nothing over the menu.
  Wait(1s);
  EXPECT_EQ(TopWindow(), kMenu);

  OpenTab("InvitationsTab");
  Click("SearchInputField");
  Type(partner->Tag);
  Click("SearchButton");
  Click("AddToFriendsButton");
  ExpectNotice("Your invitation is on its way.");
  Expect("AlreadyInvited");
  // The partner accepts while his profile is open on the player's screen, which has to change
  // without being opened again.
  EXPECT_EQ(partner->Ask(calls::ApplyFriendInvite, OwnId())->result, ApplyFriendInviteResponse::Result::Success);
  Expect("RemoveFromFriends");

  // While his profile closes, that of another player opens already.
  CloseFriendsProfile();
  OpenFriendsProfile({.Profile = MetaServer::Profile()});
  Expect("FriendsProfileUIWindow/Name", MetaServer::Profile()->Name());
  Close();
  // Two openings wait for their turn, with a closing between them.
  OpenFriendsProfile({.Profile = MetaServer::Profile()});
  CloseFriendsProfile();
  OpenFriendsProfile({.Profile = MetaServer::Profile()});
  // Time for the queued openings and the closing to run. The last request was an opening, so the
  // profile must be there in the end.
  Wait(2s);
  Expect("FriendsProfileUIWindow/Name", MetaServer::Profile()->Name());
  Close();
  Click("FriendsTab");
  Expect("MyFriends/OnlineStatusText", "Online");
  // Ends the partner's connection, so that the list can show him as gone.
  partner = nullptr;
  Until([&] { return !StandIn().IsConnected(id); }, "the end of his line");
  Pass(30s);  // until then he might come back
  Expect("MyFriends/OnlineStatusText", "Seen recently");

  Restart();
  OpenTab("FriendsTab");
  Click("MyFriends/OpenProfileButton");
  Click("ReportButton");
  Click("PopupPlayerReport/Cheating");
  Picture("Report");
  Click("PopupPlayerReport/SendButtonActive");
  Expect("ReportButtonUnavailable");
  Click("RemoveFromFriends");
  Expect("ConfirmPopupUIWindow");
  OpenFriendsProfile({.Profile = MetaServer::Profile()});  // An invitation's toast leads to another player's, too.
  // The confirmation was asked for the partner, though another profile has been opened since. The
  // last check of the test makes sure that it was he who was removed.
  ClickText("Remove friend");
  ExpectNotice("You aren't friends any more.");
  Close();
  Expect("NoFriendsYetText");
  EXPECT_FALSE(MetaServer::Profile()->gameInfo->friends.Find(id));
}

TEST_P(FriendsJourney, AnInvitationAppearsAboveTheMenuAndOutlastsARestart) {
  StartInMenu({.language = "English"});
  const Partner partner(Settings());
  const Partner other(Settings());
  partner.Ask(calls::SendFriendInvite, OwnId());
  Expect("Invitation/OnlineStatusText", "Wants to be friends");
  Picture("Toast");
  Localisation::SetLanguage("German");  // It may lie above the settings.
  Expect("Invitation/OnlineStatusText", "Will dein Freund sein");
  Localisation::SetLanguage("English");
  Click("Invitation/ApplyButton", 2);
  ExpectGone("Invitation");
  Until([&] { return MetaServer::Profile()->gameInfo->friends.Find(partner.Id); }, "a friend");

  other.Ask(calls::SendFriendInvite, OwnId());
  const Partner ally(Settings());
  // Puts a player into the recommendations, so that the tab has a row of both kinds after the
  // restart.
  GlobalServices::Get<Resolver>()->Resolve<FriendsRecommendationSystem>()->AddFriendRecommendation(ally.Id, 1);
  Restart();
  // The badge counts the one invitation and not the recommendation beside it.
  Expect("FriendsButton/InvitationsBadge", "1");
  OpenTab("InvitationsTab");
  CheckScreen();
  Picture("Invitations");
  Click("Invites/DenyButton");
  ExpectGone("Invites/DenyButton");
  // The text for an empty tab needs both lists to be empty, so it can't appear before this second
  // refusal.
  Click("RecentPlayers/DenyButton");
  Expect("NoRecommendationsYetText");
  Click("FriendsTab");
  Expect("MyFriends/OnlineStatusText");
  // Only the partner was accepted; the other one was declined, and the ally never became a friend.
  EXPECT_EQ(MetaServer::Profile()->gameInfo->friends.size(), 1u);
}

TEST_P(FriendsJourney, WhoeverInviteEachOtherAreFriendsAndOweNoAnswer) {
  StartInMenu();
  const Partner partner(Settings());
  // The invitations cross: the player invites the partner and has one from him as well.
  MetaServer::SendFriendInvite(partner.Id).Forget();
  partner.Ask(calls::SendFriendInvite, OwnId());
  Expect("Invitation/OnlineStatusText", "Wants to be friends");
  OpenTab("InvitationsTab");
  Expect("Invites/DenyButton");
  // The partner accepts the player's invitation. That settles his own too, so the toast and the
  // row must go without an answer from the player.
  EXPECT_EQ(partner.Ask(calls::ApplyFriendInvite, OwnId())->result, ApplyFriendInviteResponse::Result::Success);
  ExpectGone("Invitation");
  Expect("NoRecommendationsYetText");  // The list stays on the page that the player has chosen.
  Click("FriendsTab");
  Expect("MyFriends/OnlineStatusText");
}

TEST_P(FriendsJourney, AnInvitationThatWasAnsweredInTheListAppearsNoMore) {
  StartInMenu();
  const Partner partner(Settings());
  const Partner other(Settings());
  partner.Ask(calls::SendFriendInvite, OwnId());
  other.Ask(calls::SendFriendInvite, OwnId());  // It waits until the first has gone.
  Expect("Invitation/OnlineStatusText", "Wants to be friends");
  OpenTab("InvitationsTab");
  Click("Invites/DenyButton");
  Wait(350ms);  // The next invitation takes its place, and a player looks at it first.
  Click("Invites/DenyButton");
  Expect("NoRecommendationsYetText");
  ExpectGone("Invitation");
  // The second invitation was still waiting for its turn as a toast when it was declined in the
  // list. Time passes here to show that it doesn't come up afterwards.
  Pass(5s);
  Wait(1s);
  EXPECT_FALSE(Find("Invitation"));
}

// His invitation takes the place of the one that is being declined.
TEST_P(FriendsJourney, NobodyIsDeclinedWhoComesUnderThePointer) {
  StartInMenu();
  const Partner one(Settings());
  const Partner two(Settings());
  // The one with the smaller id comes second, because his row is then placed before the one under
  // the pointer. std::minmax returns references here, so neither partner is copied.
  const auto [newcomer, declined] = std::minmax(one, two, [](const auto& a, const auto& b) { return a.Id < b.Id; });
  declined.Ask(calls::SendFriendInvite, OwnId());
  OpenTab("InvitationsTab");
  Hover("Invites/DenyButton");
  // The button is held down while the list changes beneath it. The row is set up for the newcomer
  // before the release, and Setup forgets the press when the id changes.
  Mouse::Press();
  newcomer.Ask(calls::SendFriendInvite, OwnId());
  const auto friends = GlobalServices::Get<Resolver>()->Resolve<FriendsListCacher>();
  // Waits for the cacher and not for the screen, as the number of rows is what the release is
  // going to be judged by.
  Until([&] { return friends->IncomingFriendsInvites().size() == 2; }, "the newcomer's invitation");
  Mouse::Release();
  Wait(1s);
  // Both are still there: the release declined neither the newcomer nor the one on whom the press
  // began.
  EXPECT_EQ(friends->IncomingFriendsInvites().size(), 2u);
  Click("Invites/DenyButton");
  Wait(200ms);
  // The first click has declined one of the two, and the other's row has moved under the pointer.
  // A press so soon after that must leave him alone, so one of two invitations remains. The test
  // before this one waits 350 ms between its clicks for that reason.
  PressAt(Mouse::Position());  // the second half of a double click
  Wait(1s);
  EXPECT_EQ(friends->IncomingFriendsInvites().size(), 1u);
  Click("Invites/DenyButton");
  Expect("NoRecommendationsYetText");
  ExpectGone("Invitation");
}

TEST_P(FriendsJourney, WhoAcceptsInAToastIsAFriendInTheOpenProfile) {
  StartInMenu();
  const Partner partner(Settings());
  const auto search = MetaServer::FindPlayerProfileById(partner.Id);
  Until([&] { return search.IsDone(); }, "the profile");
  // Opened by hand as already invited, though no invitation was sent, so the change to a friend
  // can come only from the toast.
  OpenFriendsProfile({search.Result().result, FriendsPopupState::InviteSend, protomodel::player::PlayerStatus::Online});
  Expect("AlreadyInvited");
  partner.Ask(calls::SendFriendInvite, OwnId());
  Click("Invitation/ApplyButton");
  Expect("RemoveFromFriends");
  // The profile must have replaced the old state and not just added the new button.
  EXPECT_FALSE(Find("AlreadyInvited"));
  // He had the same invitation on his screen.
  EXPECT_EQ(partner.Ask(calls::ApplyFriendInvite, OwnId())->result, ApplyFriendInviteResponse::Result::AlreadyFriends);
}

TEST_P(FriendsJourney, AnAcceptedInvitationMayFailOrOutlastItsWindow) {
  StartInMenu();
  const Partner partner(Settings());
  partner.Ask(calls::SendFriendInvite, OwnId());
  // Fills the partner's list up to the limit in the config, so it is the inviter's side on which
  // the acceptance fails.
  StandIn().EditProfile(partner.Id, [limit = MetaServer::Config()->common->friendsLimit](Profile& profile) {
    for (int i = 0; i < limit; ++i) profile.gameInfo.Set().friends[Format("friend{0}", i)].Set();
  });
  Click("Invitation/ApplyButton");
  ExpectNotice("This player's list of friends is full.");

  // With room in the list again, the same invitation can be accepted from the window: a failed
  // acceptance doesn't use it up.
  StandIn().EditProfile(partner.Id, [](Profile& profile) { profile.gameInfo->friends = {}; });
  OpenTab("InvitationsTab");
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::ApplyFriendInvite);
  Click("Invites/ApplyButton");
  // The acceptance has to be under way before the window closes, because its answer is meant to
  // find no window.
  Until([&] { return StandIn().HasMetTrouble(); }, "the answer to the invitation");
  const auto window = UIService::TryGetCurrentWindow();
  Close();
  Expect(kMenu);
  // Destroys the window with its rows while Run still waits for the action. What follows the wait
  // must then touch neither the row nor the callback.
  Destroy(window->GetGameObject());  // as once others were opened
  Until([&] { return !window; }, "the end of the window");
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return MetaServer::Profile()->gameInfo->friends.Find(partner.Id); }, "a friend");
  // Gives the rest of that action time to run, so that a mistake in it shows within this test.
  Wait(1s);
}

TEST_P(FriendsJourney, EachLoginAsksForTheFriendsAnew) {
  StartInMenu();
  const Partner partner(Settings());
  BecomeFriends(partner);
  const auto friends = GlobalServices::Get<Resolver>()->Resolve<FriendsListCacher>();
  const Partner ally(Settings());
  GlobalServices::Get<Resolver>()->Resolve<FriendsRecommendationSystem>()->AddFriendRecommendation(ally.Id, 1);
  // The lists are needed full, since the next part checks that failures don't empty them.
  Until(
      [&] {
        friends->RefreshFriends().Forget();
        return friends->FriendsProfiles().size() == 1 && friends->RecommendationProfiles().size() == 1;
      },
      "the profiles of the friend and the ally");

  // Each of the two calls is refused in turn. A failed refresh must leave both lists as they were,
  // and not show the player as one without friends.
  for (const auto method : {RpcMethod::GetFullFriendsInfo, RpcMethod::GetPlayerProfilePreviews}) {
    StandIn().SetTrouble(Backend::Trouble::Refused, method);
    Until(
        [&] {
          friends->RefreshFriends().Forget();
          return StandIn().HasMetTrouble();
        },
        "a refresh that fails");
    // The refusal has been met at the backend, but its effect on the lists may need a few frames
    // more.
    Wait(500ms);
    EXPECT_EQ(friends->FriendsProfiles().size(), 1u);
    EXPECT_EQ(friends->RecommendationProfiles().size(), 1u);
    StandIn().SetTrouble(Backend::Trouble::None);
  }

  const auto start = GameTime::SinceStart();
  MetaServer::Disconnect();
  // The friend leaves while the player has no connection, so the news has to come with the refresh
  // that follows the new login. The time is measured from before the disconnection.
  partner.Ask(calls::RemoveFriend, OwnId());
  Until([&] { return friends->FriendsProfiles().empty(); }, "the news of his leaving");
  EXPECT_LT(GameTime::SinceStart() - start, 30s);
}

TEST_P(FriendsJourney, ATeamIsSeenAsSoonAsItHasFormed) {
  StartInMenu({.player = "returning"});
  const Partner partner(Settings());
  // Gives the partner the player's simVersion, as the other tests do too before an invitation to a
  // team.
  StandIn().EditProfile(partner.Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  OpenTab("FriendsTab");
  partner.Ask(calls::SendTeamInvite, OwnId(), {});
  Click("Invitation/ApplyButton");
  Click("Continue");  // The first hub for two against two explains the team's signals in two steps.
  Click("Continue");
  Hover("ReadyButton");
  Expect("DownPlayerView", "In a team");
  Click("TeamHubUIWindows/Back");

  // Writes the friendship straight into the player's profile, which spares the invitation and its
  // toast.
  StandIn().EditProfile(OwnId(),
                        [&](Profile& profile) { profile.gameInfo.Set().friends[partner.Id].Set().id = partner.Id; });
  // Now the other way round: the player invites from the list, and the partner accepts.
  Click("BattleButton");
  Click("TwoAgainstTwo/Available");
  Click("InviteFriendButton");
  Click("MyFriends/ApplyButton");
  Expect("Awaiting/OnlineStatusText", "Invited");
  partner.Ask(calls::ApplyTeamInvite, OwnId(), OwnId(), {});
  Hover("ReadyButton");
  Expect("DownPlayerView", "In a team");
}

TEST_P(FriendsJourney, TheHubKnowsWhichFriendsAreThere) {
  StartInMenu({.player = "returning",
               .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})"});
  Click("BattleButton");
  Click("TwoAgainstTwo/Available");
  Hover("StartBattleButton");
  // Without friends there is nobody to team up with. This makes sure that the button seen later
  // comes from the friend.
  EXPECT_FALSE(Find("TeamUpButton"));
  auto partner = std::make_unique<Partner>(Settings());
  StandIn().EditProfile(partner->Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  StandIn().EditProfile(OwnId(),
                        [&](Profile& profile) { profile.gameInfo.Set().friends[partner->Id].Set().id = partner->Id; });
  // The hub has been open since before the friend was added, so time has to pass until it notices
  // him.
  Pass(61s);
  Expect("TeamUpButton");
  Expect("FriendOnline", "Friends online: 1");
  partner = nullptr;
  Until(
      [this] {
        // Repeated, since a player who has gone may count as present for a while, as the first
        // test shows with its 30 seconds.
        Pass(61s);
        return !Find("TeamUpButton");
      },
      "the friend's leaving");
}

TEST_P(FriendsJourney, EveryTeamThatFormsIsShown) {
  // The calls get a short timeout, because several of them below are never answered and have to
  // fail within the test.
  StartInMenu(
      {.player = "returning",
       .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})",
       .services = [this](ContainerBuilder& builder) { builder.RegisterInstance(WithCallTimeout(Settings(), 3)); }});
  const Partner first(Settings());
  const Partner second(Settings());
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::ApplyFriendInvite);  // The profile has the friend.
  for (const auto* const partner : {&first, &second}) {
    StandIn().EditProfile(partner->Id,
                          [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
    BecomeFriends(*partner);
    Wait(1s);
    // The acceptance got no answer, yet the friend is in the profile, so no failure may be
    // reported.
    EXPECT_FALSE(Find("WarningPopup"));
  }
  // Expects the team's hub to open by itself, and goes back to the menu so that the next team
  // starts from the same place.
  const auto expectHub = [this] {
    Hover("ReadyButton");
    Expect("DownPlayerView", "In a team");
    Click("TeamHubUIWindows/Back");
    Expect(kMenu);
  };
  // Waits for each call to end, so both invitations are surely out before one of them is declined.
  const auto invite = [&](const Partner& partner) {
    const auto invitation = MetaServer::SendTeamInvite(partner.Id, {});
    Until([&] { return invitation.IsDone(); }, "the invitation");
  };

  // One of two declines, and the other one accepts.
  invite(first);
  invite(second);
  // The refusal of one must be told and must not take the other invitation with it.
  second.Ask(calls::DeclineTeamInvite, OwnId());
  ExpectNotice("Your invitation was declined.");
  first.Ask(calls::ApplyTeamInvite, OwnId(), OwnId(), {});
  expectHub();

  // The answer to the player's own acceptance is lost.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::ApplyTeamInvite);
  first.Ask(calls::SendTeamInvite, OwnId(), {});
  Click("Invitation/ApplyButton");
  Hover("ReadyButton");

  // So is the refusal of another one, since he has a team now.
  second.Ask(calls::SendTeamInvite, OwnId(), {});
  Click("Invitation/ApplyButton");
  ExpectNotice("You are in a team already.");
  expectHub();
}

TEST_P(FriendsJourney, ATeamThatEndsBeforeTheAnswerComesIsNotShown) {
  StartInMenu({.player = "returning", .services = [this](ContainerBuilder& builder) {
                 builder.RegisterInstance(WithCallTimeout(Settings(), 3));
               }});
  const Partner partner(Settings());
  StandIn().EditProfile(partner.Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  partner.Ask(calls::SendTeamInvite, OwnId(), {});
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::ApplyTeamInvite);
  Click("Invitation/ApplyButton");
  // The backend has the acceptance now, while its answer stays away. Only then may the partner
  // leave, or there would be no team to end.
  Until([&] { return StandIn().HasMetTrouble(); }, "the acceptance");
  partner.Ask(calls::RemoveLobbyMember, partner.Id);
  StandIn().SetTrouble(Backend::Trouble::None);
  // The player learns that the team has ended, and the acceptance that is still open must not lead
  // him into its hub.
  ExpectNotice("Your teammate has left the team.");
  ExpectMenu();
}

TEST_P(FriendsJourney, AFriendWhoDeclinesOrGoesIsNoticed) {
  StartInMenu({.player = "returning"});
  const Partner partner(Settings());
  StandIn().EditProfile(partner.Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  BecomeFriends(partner);
  Click("FriendsButton");
  // The mark is expected on the row and on the tab, and both have to vanish together later.
  Expect("MyFriends/FlagNew");
  Expect("FriendsTab/NewFriendsFlag");
  Click("MyFriends/ApplyButton");
  Expect("Awaiting/OnlineStatusText", "Invited");
  partner.Ask(calls::DeclineTeamInvite, OwnId());
  ExpectNotice("Your invitation was declined.");
  ExpectGone("Awaiting");
  // Closing counts as leaving the list: OnClose removes the marks and notes the friends as shown.
  Close();
  ExpectGone("NewFriendsFlag");
  Click("FriendsButton");
  // The row has to be there first. In a list that is still empty the missing flag would prove
  // nothing.
  Expect("MyFriends/OnlineStatusText");
  EXPECT_FALSE(Find("MyFriends/FlagNew"));

  Click("MyFriends/OpenProfileButton");
  Click("RemoveFromFriends");
  Expect("ConfirmPopupUIWindow");
  // The friendship is ended from the other side while the player is still being asked. The profile
  // changes beneath the question, and confirming it afterwards must end with the usual notice and
  // not with an error.
  partner.Ask(calls::RemoveFriend, OwnId());
  Expect("AddToFriendsButton");
  EXPECT_FALSE(Find("RemoveFromFriends"));
  ClickText("Remove friend");
  ExpectNotice("You aren't friends any more.");
}

TEST_P(FriendsJourney, ANameIsPaidOnceAndEverybodySeesIt) {
  StartInMenu({.player = "veteran"});
  const auto tokens = Tokens();
  // The letters are added to what the field holds already, so they are given apart from the
  // resulting name: "II" typed after "Scipio" makes "ScipioII".
  const auto rename = [&](const std::string& letters, const std::string& name, const std::string& button) {
    Click("ChangeNameButton");
    Click("InputField");
    Type(letters);
    Click(button, 2);
    ExpectGone("PopupChangeNickname");
    Expect("Lines/Name", name);
  };
  Click("AvatarButton");
  Wait(1s);
  Picture("OwnProfile");
  // The first change is free, as the unchanged tokens show. The second one goes through the button
  // with a price and costs nameChangePrice.
  rename("Scipio", "Scipio", "ConfirmAvailable");
  EXPECT_EQ(Tokens(), tokens);
  rename("II", "ScipioII", "ConfirmAvailableMoney");
  EXPECT_EQ(Tokens(), tokens - MetaServer::Config()->nicknameSettings->nameChangePrice);

  // Marks each portrait as new except the selected one, so there are some to be looked at.
  StandIn().EditProfile(OwnId(), [](Profile& profile) {
    for (auto& [id, avatar] : profile.customization->avatars->items)
      if (id != profile.customization->avatars->selected) avatar->isNew = true;
  });
  Until([] { return MetaServer::Profile()->HasNewIcon(); }, "new portraits");
  const auto countNews = [] {
    return std::ranges::count_if(MetaServer::Profile()->customization->avatars->items,
                                 [](const auto& item) { return item.second->isNew; });
  };
  const auto news = countNews();
  Click("PlayerProfileUIWindow/Face");  // leads there as its button does
  Click("Grid/Item/NormalNotSelectedState");
  // Looking at one portrait takes the mark from that one alone: with 5 new ones, 4 must remain.
  Until([&] { return countNews() == news - 1; }, "the portrait that was looked at");
  Click("SelectPortraitUIWindow/Back");
  Click("ChangePortraitButton");
  Click("AvatarsToggle");
  Wait(500ms);
  Picture("Portraits");
  Click("Grid/Item/LockedNotSelectedState");
  Expect("Apply/LockedState");
  Click("Grid/Item/NormalNotSelectedState");
  Click("Apply/Wear");
  Expect("Apply/SelectedState");
  const std::string icon = MetaServer::Profile()->Icon();
  Click("SelectPortraitUIWindow/Back");

  // A refused change costs nothing, and one whose answer is lost its price.
  const auto left = Tokens();
  Click("ChangeNameButton");
  Click("InputField");
  Type("I");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("ConfirmAvailableMoney", 2);
  Expect("PopupChangeNickname", "That didn't work. Please try again.");
  EXPECT_EQ(Tokens(), left);
  // Here the backend carries the change out and only its answer gets lost, so the new name still
  // arrives and the price is due once.
  StandIn().SetTrouble(Backend::Trouble::Cut, RpcMethod::ChangeNickname);
  Click("ConfirmAvailableMoney", 2);
  Until([] { return MetaServer::Profile()->Name() == "ScipioIII"; }, "the new name");
  // The tokens are compared after a restart, when the profile has been loaded anew from the
  // backend.
  Restart();
  EXPECT_EQ(Tokens(), left - MetaServer::Config()->nicknameSettings->nameChangePrice);
  // A fresh partner looks the player up, which shows that the name and the portrait are stored at
  // the backend and not only on this device.
  const auto seen = Partner(Settings()).Ask(calls::FindPlayerProfileById, OwnId())->profile;
  EXPECT_EQ(seen->Name(), "ScipioIII");
  EXPECT_EQ(seen->Icon(), icon);
}

TEST_P(FriendsJourney, ManyFriendsDontHoldThePictureUp) {
  StartInMenu({.checksScreens = false, .data = _data.Path()});
  // Copies of one account, which the backend reads when it starts again.
  const auto partner = Partner(Settings()).Id;
  // The partner gets the player as a friend before his account is copied, so each copy has the
  // friendship on its side too.
  StandIn().EditProfile(partner, [&](Profile& profile) { profile.gameInfo.Set().friends[OwnId()].Set().id = OwnId(); });
  const auto account = ReadFile(_data.Path() / "players" / (partner + ".json"));
  StandIn().EditProfile(OwnId(), [&](Profile& profile) {
    // From 100 up to 299, which makes 200 friends.
    for (int i = 100; i < 300; ++i) {
      const auto id = Format("friend{0}", i);
      // Replaces the partner's id wherever it stands in the account, so that each copy is a player
      // of its own.
      ReplaceFile(_data.Path() / "players" / (id + ".json"), std::regex_replace(account, std::regex(partner), id));
      profile.gameInfo.Set().friends[id].Set().id = id;
    }
  });
  Restart();
  // Returns the longest of the measured frames, since one long frame is what a player notices. The
  // step before a frame is measured with it, and the pause after it isn't.
  const auto slowestFrame = [](int frames, const std::function<void(int)>& before) {
    Milliseconds slowest{};
    for (int i = 0; i < frames; ++i) {
      slowest = std::max(slowest, OwnWork([&] {
                           before(i);
                           FrameLoop::RunFrame(16ms);
                         }));
      std::this_thread::sleep_for(2ms);
    }
    return slowest;
  };
  // The window is opened in the first frame only. The others are measured because AddSlots spreads
  // the rows over many frames.
  const auto opening = slowestFrame(200, [](int i) {
    if (i == 0) GlobalServices::Get<ISocialWindows>()->OpenFriendsHub().Forget();
  });
  ExpectQuick("Opening two hundred friends", opening, 30ms);
  const auto list = Expect("FriendsPage")->GetComponent<ScrollView>();
  // Scrolling is measured only once the content is more than ten times as high as the visible
  // part.
  Until([&] { return list->Content()->Size().y > 10 * list->Viewport()->Size().y; }, "the whole list");
  Picture("ManyFriends");
  // Moves evenly from the top, 1, to almost the bottom, 0.01 in the last of the 100 frames.
  const auto scrolling = slowestFrame(100, [&](int i) { list->SetVerticalNormalizedPosition(1 - i / 100.0f); });
  ExpectQuick("Scrolling through them", scrolling, 3ms);
  Close();
  Expect(kMenu);
  OpenTab("FriendsTab");  // who is online stands first
  // The list was left near its bottom, and opening the window again has to put it back to the top.
  EXPECT_EQ(list->VerticalNormalizedPosition(), 1);
}

TEST_P(FriendsJourney, WhatOthersWriteIsPlainText) {
  StartInMenu({.checksScreens = false});  // the name looks like a mistake
  const Partner partner(Settings());
  // Holds markup, a placeholder for Format and far more letters than a row has room for.
  const std::string name = "<size=200><color=#FF0000>{0}</color>" + std::string(400, 'W');
  StandIn().EditProfile(partner.Id, [&](Profile& profile) {
    profile.SetName(name);
    profile.info->playerTag = "<b>{1}</b>";
  });
  BecomeFriends(partner);
  OpenTab("FriendsTab");
  // The row shows the first 24 characters and an ellipsis. The two tags have 10 and 15 characters,
  // so the cut falls just before the last bracket of the second one, and the tags are seen as
  // text.
  Expect("MyFriends/NickName", name.substr(0, 24) + "\u2026");
  Wait(1s);
  Picture("StrangeFriend");
  Click("MyFriends/OpenProfileButton");
  // The tag is shown whole, with its markup and its placeholder as they were written.
  Expect("TagText", "<b>{1}</b>");
  Wait(1s);
  Picture("StrangeName");
}

// The player's own invitation is still waiting for its answer when his battle begins.
TEST_P(FriendsJourney, AStrangerIsAskedOnce) {
  StartInMenu();
  const Partner partner(Settings());
  const auto search = MetaServer::FindPlayerProfileById(partner.Id);
  Until([&] { return search.IsDone(); }, "the stranger");
  // Calls the action that a stranger's row would run, but without a row, so nothing there can hold
  // back a second call.
  const auto ask = [&] { return HubSlotState::OfStranger().apply({.profile = search.Result().result}); };
  const auto first = ask();
  Until([&] { return first.IsDone(); }, "the invitation");
  // The first invitation opens no window over the menu; only the repetition is answered with a
  // notice.
  EXPECT_EQ(TopWindow(), kMenu);
  ask().Forget();
  ExpectNotice("You have already invited this player.");
}

// Built on BattleJourney, so it has no parameter and runs once and not for each device.
TEST_F(BattleJourney, AfterABattleInvitationsAppearAgain) {
  Start({.player = "returning"});
  const Partner partner(Settings());
  StandIn().EditProfile(partner.Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  // Nobody answers this invitation, so its row is still on the screen when the battle starts.
  const auto invitation = MetaServer::SendTeamInvite(partner.Id, {});
  Expect("Awaiting/OnlineStatusText", "Invited");
  StartBattle();
  // The waiting invitation must not lie over the battle.
  EXPECT_FALSE(Find("Awaiting"));
  Win();
  ExpectLobby();
  ExpectMenu();
  // A new invitation after the battle shows that the toasts weren't switched off for good.
  partner.Ask(calls::SendFriendInvite, OwnId());
  Click("Invitation/ApplyButton");
  ExpectGone("Invitation");
}

}  // namespace
}  // namespace game::friends
