/*
 * Tests custom matches from the bare room up to the whole game. CustomRoomTest joins several relay
 * clients to one room in memory and checks seats, teams and readiness without a screen. Two
 * Journey tests look at the way to training and at the views alone, and CustomMatchJourney plays a
 * client against scripted persons in the same rooms. Such a person acts through a habit, a
 * function that is run again and again and takes the next step the room's state asks for. Because
 * messages take time, the tests wait for a condition with Until or Expect before they go on.
 */
#include <gmock/gmock.h>

#include <deque>

#include "backend/backend.h"
#include "backend/testing/memory_relay.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "client/testing/online_journey.h"
#include "client/testing/partner.h"
#include "features/custom_match/custom_match_views.h"
#include "features/custom_match/custom_room.h"
#include "features/team_hub/maps/map_selection_popup.h"
#include "framework/assets/view_loader.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/rules/map_selection.h"
#include "meta/server/meta_server.h"
#include "net/relay/match_room.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep_view/session_runner.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/social/social.proto.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::custom_match {
namespace {

using namespace std::chrono_literals;
using protomodel::lobbymember::LobbyMemberStatus;

class CustomRoomTest : public ::testing::Test {
 protected:
  void Settle() {
    // Ten steps of 10 ms let a message reach the relay in one step and the other clients in a
    // later one. The clients take their time from the relay, so the test needn't wait for a real
    // clock.
    for (int i = 0; i < 10; ++i) {
      relay.Advance(10ms);
      for (auto& client : clients) client.Service(relay.Now());
    }
  }

  void Enter(const std::string& id) {
    const auto prove = [](std::string_view challenge) { return relay::ProofOf("secret", challenge); };
    // The deque matters: emplace_back leaves references to earlier clients valid, which a vector
    // would not when it grows. The proof uses the same secret that the relay below expects.
    auto& client = clients.emplace_back(relay.Opener(weather), relay::RelayClient::Identity{id, "1", prove});
    client.Connect();
    Settle();
    client.JoinOrCreateRoom("1234");
    Settle();
  }

  CustomRoom Of(std::size_t client) { return CustomRoom(clients.at(client)); }

  // Each member with his team, by slot, as the last one who has entered sees them.
  std::string Roster() {
    // Settles first, so that a test may call it right after a move. An entry such as 3:d2 reads
    // slot 3, user d, team 2.
    Settle();
    std::string text;
    for (const auto& [index, member] : Of(clients.size() - 1).PlayersByIndex())
      text += Format("{0}:{1}{2} ", index, member.userId, int{GetTeamIndex(member)});
    return text;
  }

  const relay::MemoryRelay::Weather weather;
  relay::MemoryRelay relay{[](const std::string&) { return "secret"; }};
  std::deque<relay::RelayClient> clients;
};

TEST_F(CustomRoomTest, MembersAreSeatedSwappedAndReplaced) {
  for (const auto* const id : {"a", "b", "c", "d"}) Enter(id);
  Of(0).SetMode(BattleMode::CustomPvpMode2X2);
  Settle();
  Of(0).SeatNewcomers();
  // The second call comes before the relay has answered the first, and must not seat anybody twice
  // or elsewhere.
  Of(0).SeatNewcomers();
  EXPECT_EQ(Roster(), "0:a1 1:b1 2:c2 3:d2 ");
  // d from slot 3 and b from slot 1 change places, and each takes the team of his new slot: slots
  // 0 and 1 are team 1, slots 2 and 3 are team 2.
  Of(0).SwapPlayerTeam(3, 1);
  EXPECT_EQ(Roster(), "0:a1 1:d1 2:c2 3:b2 ");

  // The host leaves while the others get ready.
  Of(0).BeginReadiness();
  Of(2).SetReady();
  clients[0].Disconnect();
  Settle();
  // c stays ready although the host has gone. b then acts as host and calls the readiness off,
  // which sets c back, and e finds a room that is still being filled.
  EXPECT_EQ(GetLobbyMemberStatus(*clients[2].LocalPlayer()), LobbyMemberStatus::Ready);
  Of(1).AbandonReadiness();
  Enter("e");
  EXPECT_FALSE(Of(4).IsReadinessViewActive());
  EXPECT_EQ(GetLobbyMemberStatus(*clients[2].LocalPlayer()), LobbyMemberStatus::NotReady);
  Of(1).SeatNewcomers();
  // The newcomer gets slot 0 and team 1, the seat that a left empty; the others keep theirs.
  EXPECT_EQ(Roster(), "0:e1 1:d1 2:c2 3:b2 ");

  Of(1).BeginReadiness();
  Of(1).RemovePlayer(2);
  Settle();
  const auto& properties = clients[4].CurrentRoom()->properties;
  // The room's properties forget the team of a, who left, but hold that of b, whom the swap moved
  // to team 2. Slot 2 belongs to c, so the mark for removal is on him and not on d.
  EXPECT_FALSE(properties.contains("TEAM-INDEX:a"));
  EXPECT_EQ(relay::ValueOf(properties, "TEAM-INDEX:b").AsByte(), 2);
  EXPECT_TRUE(IsPlayerMarkedToDelete(*clients[2].LocalPlayer()));
  EXPECT_FALSE(IsPlayerMarkedToDelete(*clients[3].LocalPlayer()));
}

// On a slow line the host goes on before the relay has confirmed what he did.
TEST_F(CustomRoomTest, MovesThatCrossOnTheirWayLeaveEverybodyASeatAndHisTeam) {
  for (const auto* const id : {"a", "b", "c", "d"}) Enter(id);
  auto host = Of(0);
  host.SetMode(BattleMode::CustomPvpMode2X2);
  Settle();
  host.SeatNewcomers();
  Settle();
  // There is no Settle between these moves: the second swap and the readiness start from what the
  // host's own client knows, not from what the relay has confirmed. The rounds of seating below
  // then give the room time to come to rest.
  host.SwapPlayerTeam(1, 0);
  host.SwapPlayerTeam(1, 1);
  host.BeginReadiness();
  for (int change = 0; change < 3; ++change) {
    Settle();
    host.SeatNewcomers();
  }
  EXPECT_EQ(Of(3).PlayersByIndex().size(), 4u) << Roster();
  const auto& room = *clients[3].CurrentRoom();
  // A team is kept twice, as a property of the room under the user's id and in the member himself.
  // Both must have ended on the same value for everybody.
  for (const auto& [actor, member] : room.players)
    EXPECT_EQ(relay::ValueOf(room.properties, relay::kTeamIndexKey + member.userId).AsByte(), GetTeamIndex(member));
}

TEST_F(Journey, TrainingIsOneOfTheCustomMatches) {
  Start({.player = "veteran"});
  Click("BattleButton");
  Click("Training/Available");
  Click("VsAIButton");
  Expect("StartBattleButton");
}

TEST_F(Journey, ARoomShowsItsSeatsAndItsMapIsChosenInAWindowOfItsOwn) {
  Start({.player = "returning"});
  const auto resources = New<ControllerResources>();
  const auto selection = GlobalServices::Get<IViewLoader<ICustomMatchModeSelectionView>>()->Load(
      resources, {}, UIService::SpawnedWindowsContainer());
  Until([&] { return selection.IsDone(); });
  selection.Result()->Set2Vs2ModeActive(false);
  selection.Result()->ShowView({}, true).Forget();
  // No controller stands behind the view, so the test itself hides it on the click. The click has
  // to arrive even though the mode was set inactive above.
  const auto onTeams =
      selection.Result()->On2Vs2Click.Subscribe([&] { selection.Result()->HideView({}, false).Forget(); });
  Click("TwoVsTwoButton");
  ExpectGone("TwoVsTwoButton");

  const auto loading = PreloadCustomMatchesHubView();
  Until([&] { return loading.IsDone(); });
  const auto room = loading.Result();
  std::vector<int> hostActions;
  const auto onHostAction = room->OnHostActionBtnClick.Subscribe([&](int seat) { hostActions.push_back(seat); });
  room->SetModeView(BattleMode::CustomPvpMode2X2);
  room->SetRoomId("K7M2QX");
  room->SetSelectedMap("Three Bridges");
  room->SelectedMapPreviewParent()
      ->Show(VisualConfigProvider::MapResourcesConfig().GetResource("ThreeBridges"))
      .Forget();
  room->SetHostView(true);
  // Even seats get a profile and odd ones none, as with a player who isn't known yet. Seat 0 is
  // the one flagged by the third field, and it must offer no host action.
  for (int seat = 0; seat < 5; ++seat)
    room->SetPlayer(seat, {seat % 2 == 0 ? MetaServer::Profile() : nullptr, LobbyMemberStatus::NotReady, seat == 0},
                    true)
        .Forget();
  room->SetHostView(true);  // as after each change of the room, also while a player isn't known yet
  room->ShowView({}, true).Forget();
  Click("Teams/Seat3/HostActionBtn");
  EXPECT_FALSE(Find("Teams/Seat1/HostActionBtn"));
  // The objects count from 1 and the callback from 0: a click at Seat3 reports 2.
  EXPECT_THAT(hostActions, ::testing::ElementsAre(2));

  const auto choice =
      GlobalServices::Get<IStateRunner>()->RunControllerToDispose(GoTo<team_hub::MapSelectionController>(
          GlobalServices::Get<Resolver>(), team_hub::MapSelectionPopupModel::For(BattleMode::CustomPvpMode2X2)));
  Click("MapElement/Deselected");
  Click("MapSelectionPopup/Close");
  Until([&] { return choice.IsDone(); });
  EXPECT_EQ(MapSelectionExt::GetSelectedMapId(BattleMode::CustomPvpMode2X2), "ThreeBridges");

  room->SetPlayerAtReadinessView(0, {MetaServer::Profile(), LobbyMemberStatus::Ready, true}).Forget();
  room->SwitchToReadinessView();
  Hover("ReadyButton");
  Picture("Readiness");
  EXPECT_FALSE(Find("Mark1/UserIsReady")) << "the marks are those of the room's seats";
  Click("ReadyButton");
  ExpectGone("EditDeckButton");
  room->HideView({}, false).Forget();
  resources->Dispose();
}

class CustomMatchJourney : public OnlineJourney {
 protected:
  std::string OpenRoom(const std::string& choice) {
    Click("BattleButton");
    Click("Training/Available");
    Click(choice);
    Expect("CopyRoomId");
    // The text object may be there before the room has its number. The first check keeps [0] from
    // reading an empty list.
    Until([this] { return !Texts("RoomIdText").empty() && !Texts("RoomIdText")[0].empty(); }, "the room's number");
    return Texts("RoomIdText")[0];
  }

  void CloseApology(const SomethingWentWrongPayload& payload) {
    Expect("UIWidgetPopupSomethingWentWrong", payload.Text);
    ClickText(payload.ButtonText);
  }

  static void BehaveAsGuest(OnlinePerson& person) {
    CustomRoom room(person.client);
    const auto& self = *person.client.LocalPlayer();
    // A removed player is just marked; his own client has to leave. That comes before readiness,
    // and the check of the status keeps a repeated call from sending it again.
    if (IsPlayerMarkedToDelete(self)) return person.Leave();
    if (room.IsReadinessViewActive() && GetLobbyMemberStatus(self) != LobbyMemberStatus::Ready) room.SetReady();
  }

  // In a room of the player's own.
  void GetReadyWith(OnlinePerson& guest) {
    // The habit is set before he enters, so he gets ready as soon as NextStepButton has begun the
    // readiness.
    guest.habit = &BehaveAsGuest;
    guest.Enter(OpenRoom("OneVsOneButton"));
    Click("NextStepButton");
    Click("ReadyButton");
  }

  static void SeatGuests(OnlinePerson& person) {
    CustomRoom room(person.client);
    // The mode is the sign that the room is set up. Until it is known a call sets map and mode,
    // the map first so that nobody sees the mode without it; later calls seat whoever has come.
    if (room.GetMode()) return room.SeatNewcomers();
    room.SetSelectedMap("Coastlane");
    room.SetMode(BattleMode::CustomPvpMode1X1);
  }

  static void BehaveAsHost(OnlinePerson& person) {
    SeatGuests(person);
    CustomRoom room(person.client);
    // Begins when two are seated, and not a second time. The call after it makes him ready like a
    // guest.
    if (room.PlayersByIndex().size() == 2 && !room.IsReadinessViewActive()) room.BeginReadiness();
    BehaveAsGuest(person);
  }
};

TEST_F(CustomMatchJourney, AHostInvitesMovesAndRemovesAFriend) {
  StartClient({.player = "returning"});
  auto& person = AddPerson(battle::BattleMode::CustomMatch2X2);
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [&](auto& profile) { profile.gameInfo.Set().friends[person.id].Set().id = person.id; });
  std::string invitation;
  person.partner->Hear<protomodel::rpc::CustomMatchInviteReceivedEvent>(
      RpcMethod::CustomMatchInviteReceived, [&](const auto& event) { invitation = event.roomId; });
  const auto room = OpenRoom("TwoVsTwoButton");
  Click("CopyRoomId", 2);
  Expect("PopupMessageUIWindow", "Copied.");
  Close();
  ExpectGone("PopupMessageUIWindow");
  // With a best rating of 700 there must still be a map that has to be earned.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) { profile.ratingTotalMax = 700; });
  Click("ChangeMapButton");
  Expect("NeededRating", "Collect it on the road to glory");
  Picture("Maps");
  Close();
  // The stranger takes seat 2, so the invitation goes out from seat 3. He leaves again, and the
  // friend then finds seat 2 free.
  auto& stranger = AddPerson(battle::BattleMode::CustomMatch2X2);
  stranger.Enter(room);
  Expect("Teams/Seat2/HostActionBtn");
  Click("Teams/Seat3/FriendInviteBtn");
  Click("MyFriends/ApplyButton");
  Until([&] { return invitation == room; }, "the invitation");
  Expect("PopupMessageUIWindow", "Your invitation is on its way.");
  stranger.Leave();
  Wait(1s);

  person.habit = &BehaveAsGuest;
  person.Enter(invitation);
  ExpectGone("PopupMessageUIWindow");
  Wait(1s);
  Expect("FriendsHubUIWindow");  // Two more can be invited.
  Close();
  Click("Teams/Seat2/HostActionBtn");
  ClickText("To the other team, lower place");
  Click("Teams/Seat4/HostActionBtn");
  EXPECT_EQ(GetTeamIndex(*person.client.LocalPlayer()), 2);
  StandIn().EditProfile(person.id, [](auto& profile) { profile.rating[3] = 777; });
  // Used here just to make the room change, not because he edits anything. The host's client then
  // asks the backend for his profile again and finds the new rating.
  CustomRoom(person.client).SetEditingDeck(false);
  Expect("Teams/Seat4/Rating", "777");
  AllowError("");
  // This time the backend refuses the question. The seat has to keep the last known rating rather
  // than lose its player.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::FindPlayerById);
  CustomRoom(person.client).SetEditingDeck(false);
  Until([this] { return StandIn().HasMetTrouble(); }, "the unanswered question");
  StandIn().SetTrouble(Backend::Trouble::None);
  Wait(300ms);
  Expect("Teams/Seat4/Rating", "777");  // He is still there.
  // Belongs to the menu opened at seat 4 above, which has to survive the changes in between.
  ClickText("Remove");
  Until([&] { return !person.client.CurrentRoom(); }, "the friend to go");
  ExpectGone("Teams/Seat4/HostActionBtn");

  Click("Teams/Seat2/FriendInviteBtn");
  Click("MyFriends/ApplyButton");
  Expect("PopupMessageUIWindow", "Your invitation is on its way.");
  Weather.isCut = true;
  ExpectGone("PopupMessageUIWindow");
  ExpectGone("FriendsHubUIWindow");  // There it would invite to a team.
  Expect("ConnectionLost");
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

// He sees with which troops he will fight.
TEST_F(CustomMatchJourney, TheOwnSeatShowsTheNationThatWasChosenOnAnotherDevice) {
  StartClient({.player = "returning"});
  OpenRoom("OneVsOneButton");
  // Rating and nation change together, so the 777 on the screen tells that Germany's rating is
  // shown.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    profile.rating[protomodel::cards::Nation::Germany] = 777;
    profile.SetSelectedNation(protomodel::cards::Nation::Germany);
  });
  Expect("CustomMatchesHubView", "777");
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

TEST_F(CustomMatchJourney, WhoTakesTheSeatDuringTheHostsQuestionIsNotRemoved) {
  StartClient({.player = "returning"});
  const auto room = OpenRoom("OneVsOneButton");
  // The return type is written out because the lambda would otherwise return a copy of the person.
  const auto enter = [&]() -> OnlinePerson& {
    auto& person = AddPerson(battle::BattleMode::CustomMatch1X1);
    person.habit = &BehaveAsGuest;
    person.Enter(room);
    Until([&] { return person.client.CurrentRoom() && CustomRoom(person.client).PlayersByIndex().size() == 2; },
          "a seat");
    return person;
  };
  Click("FriendInviteBtn");
  Expect("FriendsHubUIWindow");
  auto& guest = enter();
  ExpectGone("FriendsHubUIWindow");  // The room is full.
  guest.Leave();
  Click("Duel/Seat1/Portrait");
  Click("ChangePortraitButton");
  auto& first = enter();
  Wait(1s);
  Expect("SelectPortraitUIWindow");  // It has nothing to do with that.
  Close();
  Close();
  // The question is put about the first guest. He leaves, another gets the same seat, and the
  // answer must not fall on him: as BehaveAsGuest leaves when marked, his being in the room a
  // second later shows that no mark came.
  Click("HostActionBtn");
  Expect("ConfirmPopupUIWindow");
  first.Leave();
  const auto& second = enter();
  ClickText("Remove");
  Wait(1s);
  EXPECT_TRUE(second.client.CurrentRoom());
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

TEST_F(CustomMatchJourney, AHostCanDoWhatIsLeftAfterAGuestOrTheLineHasGone) {
  StartClient({.player = "returning"});
  auto& guest = AddPerson(battle::BattleMode::CustomMatch1X1);
  guest.Enter(OpenRoom("OneVsOneButton"));
  Hover("NextStepButton");
  // With 400 ms of delay the host may still see the guest when he clicks, though the guest has
  // left. The readiness can't be completed then, and the host must end up where he can invite
  // again.
  Weather.delay = 400ms;
  guest.Leave();
  Click("NextStepButton");
  Wait(4s);
  EXPECT_TRUE(Find("FriendInviteBtn"));

  // He can't remove the next one either, who becomes known only when the line is lost.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::FindPlayerById);
  AddPerson(battle::BattleMode::CustomMatch1X1).Enter(Texts("RoomIdText")[0]);
  Until([&] { return StandIn().HasMetTrouble(); }, "the question who he is");
  Weather.isCut = true;
  Expect("ConnectionLost");
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("Duel/Seat2/PlayerView");
  EXPECT_FALSE(Find("HostActionBtn"));
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

TEST_F(CustomMatchJourney, TheScreenFollowsThePlayerFromRoomToRoomAndOut) {
  StartClient({.player = "returning",
               .config = R"({"featureFlags": {"enable_standalone_2x2_communications_ui": {"isEnabled": false}}})"});
  auto& host = AddPerson(battle::BattleMode::CustomMatch1X1);
  host.makesRoom = true;
  host.habit = &SeatGuests;
  host.Enter("4321");
  const auto ownId = MetaServer::Profile()->Id();
  const std::pair<const char*, std::function<void()>> places[] = {
      {"the menu", [] {}},
      {"a room of his own", [&] { OpenRoom("OneVsOneButton"); }},
      {"a team",
       [&] {
         const auto invitation = MetaServer::SendTeamInvite(host.id, {});
         Until([&] { return invitation.IsDone(); }, "the invitation");
         // The host accepts the invitation, so that there is a team to leave. Further down
         // GetLobbyInfo must find him without a lobby once the player has gone to the room.
         host.partner->Ask(calls::ApplyTeamInvite, ownId, ownId, {});
         Hover("TeamHubUIWindows/ReadyButton");
       }},
  };
  for (const auto& [name, go] : places) {
    SCOPED_TRACE(name);
    go();
    host.partner->Ask(calls::SendCustomMatchInvite, ownId, "4321", BattleMode::CustomPvpMode1X1);
    Click("Invitation/ApplyButton");
    Expect("RoomIdText", "4321");
    Until([&] { return CustomRoom(host.client).PlayersByIndex().size() == 2; }, "the player's seat");
    EXPECT_FALSE(host.partner->Ask(calls::GetLobbyInfo)->lobby);
    host.partner->Ask(calls::SendCustomMatchInvite, ownId, "4321", BattleMode::CustomPvpMode1X1);
    // Read before the second invitation is accepted. Leaving and entering again would give the
    // player another number, so finding the old one shows that he stayed.
    const auto actor = CustomRoom(host.client).PlayersByIndex().at(1).actor;
    Click("Invitation/ApplyButton");
    Wait(2s);
    EXPECT_TRUE(host.client.CurrentRoom()->players.contains(actor)) << "He was in that room already.";
    Weather.isCut = true;
    Expect("ConnectionLost");
    EXPECT_FALSE(Find("FriendInviteBtn"));
    Picture("ConnectionLost");
    Close();
    ClickText("Leave");
    ExpectMenu();
    Weather.isCut = false;
    // The same room serves the next place too, so a round ends when the host is alone in it again.
    Until([&] { return host.client.CurrentRoom()->players.size() == 1; }, "the player's leaving");
  }
}

TEST_F(CustomMatchJourney, WhoCannotEnterARoomIsToldWhy) {
  StartClient();
  auto& host = AddPerson(battle::BattleMode::CustomMatch1X1);
  host.makesRoom = true;
  host.habit = &SeatGuests;
  host.Enter("4321");
  const std::pair<relay::RoomOptions, const char*> rooms[] = {
      {{.maxPlayers = 1}, "CustomMatches/REASON_ROOM_FULL"},
      {{.maxPlayers = 2, .isOpen = false}, "CustomMatches/REASON_ROOM_CLOSED"},
  };
  Click("BattleButton");
  for (const auto& [options, reason] : rooms) {
    // Repeats until the client accepts the options. The first pair leaves no place beside the
    // host; the second has a place again, so being closed is all that keeps the player out.
    Until([&] { return host.client.CurrentRoom() && host.client.SetRoomOptions(options); }, "the room");
    Wait(1s);
    Click("Training/Available");
    Click("FindGameButton");
    Click("RoomIdInput");
    Type("4321");
    Click("SubmitButton");
    Expect("UIWidgetPopupSomethingWentWrong",
           TranslateWith("CustomMatches/JOIN_ROOM_FAILED_DESCRIPTION", Translate(reason)));
    Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
    Hover("RoomIdInput");
    Close();
  }
}

TEST_F(CustomMatchJourney, AfterAFailedStartAndARemovalTheNextRoomWorks) {
  StartClient();
  auto& guest = AddPerson(battle::BattleMode::CustomMatch1X1);
  // The guest goes no further than this step, so the battle can't start and the player gets the
  // apology.
  guest.lastStep = OnlinePerson::LastStep::Publish;
  GetReadyWith(guest);
  CloseApology(SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected());
  ExpectLobby();

  auto& host = AddPerson(battle::BattleMode::CustomMatch1X1);
  host.makesRoom = true;
  // Gives the host's first card a skin of its own, so that a mix-up of the two profiles would show
  // in the check of the skins at the end.
  host.forgesProfile = [](auto& profile) { profile.skins[0] = profile.cards[0] + "_winter"; };
  host.habit = &SeatGuests;
  host.Enter("4321");
  host.partner->Ask(calls::SendCustomMatchInvite, MetaServer::Profile()->Id(), "4321", BattleMode::CustomPvpMode1X1);
  Click("Invitation/ApplyButton");
  Expect("RoomIdText", "4321");
  Until([&] { return CustomRoom(host.client).PlayersByIndex().size() == 2; }, "the player's seat");
  CustomRoom(host.client).RemovePlayer(1);
  CloseApology(SomethingWentWrongPayload(SomethingWentWrongSeverity::HostKickedYouFromCustomMatch));
  ExpectGone("RoomIdText");

  // Until here the host just seated people, which left time to remove the player. With the new
  // habit he also begins the readiness, so the second visit ends in a battle.
  host.habit = &BehaveAsHost;
  Click("BattleButton");
  Click("Training/Available");
  Click("FindGameButton");
  Click("RoomIdInput");
  Type("4321");
  Click("SubmitButton");
  Click("ReadyButton");
  Until([&] { return IsOnline() && host.IsFighting() && Frame().Number() > 70; }, "the battle");
  ExpectEqualChecksums();
  const auto own = BattleServices::Get<battle::BattleProfileHolder>()->PlayerProfile();
  EXPECT_EQ(BattleServices::Get<views::PooledEntityViewUpdater>()->GetCardSkin(0, own->cards[0]), own->skins[0])
      << "the player sees his own skins, not the host's";
  Lose();
  ExpectLobby();
}

TEST_F(CustomMatchJourney, WhoseBackendIsAwayIsNotToldThatTheOthersWere) {
  StartClient();
  AllowError("BeginMatch");
  // It is the match's beginning that stays unanswered, not the guest who fails. So the apology
  // must be the general one and not CustomMatchNotAllPlayersConnected.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::BeginMatch);
  GetReadyWith(AddPerson(battle::BattleMode::CustomMatch1X1));
  CloseApology(SomethingWentWrongPayload::DefaultNonBlocking());
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectLobby();
}

TEST_F(CustomMatchJourney, TheDeckIsEditedInTheRoomAndTheBattleBeginsBelowAQuestion) {
  StartClient({.player = "veteran", .isPhone = true});
  auto& guest = AddPerson(battle::BattleMode::CustomMatch1X1);
  guest.Enter(OpenRoom("OneVsOneButton"));
  Click("NextStepButton");
  Click("EditDeckButton");
  Expect("MetaCardsUIWindow");
  // Asked anew on each call, because the member is returned by value and an old one would keep the
  // old status.
  const auto host = [&] { return CustomRoom(guest.client).PlayersByIndex().at(0); };
  Until([&] { return GetLobbyMemberStatus(host()) == LobbyMemberStatus::EditsDeck; }, "the guest to be told");
  Close();
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {  // as another device
    std::erase(profile.GetCurrentDeckCards(), "usa_infantry");
  });
  Until([] { return MetaServer::Profile()->GetCurrentDeckCards().size() == 7; }, "the deck without a unit for flags");
  Click("ReadyButton");
  Expect("ConfirmPopupUIWindow", "Who captures flags?");
  Close();
  Click("ReadyButton");
  ClickText("To the troops");
  Click("Cards/usa_infantry/AtRest");
  Click("Cards/UseButton");
  Close();
  Click("ReadyButton");
  // The guest has no habit here and isn't ready, so the host waits. Closing raises a question, and
  // SetReady starts the battle while it is open; the question has to vanish by itself.
  Expect("ReadinessView/WaitingText");
  Picture("Waiting");
  Close();
  Expect("ConfirmPopupUIWindow");
  CustomRoom(guest.client).SetReady();
  Until([] { return IsOnline() && Frame().Number() > 70; }, "the battle");
  EXPECT_FALSE(Find("ConfirmPopupUIWindow"));
  Lose();
  ExpectLobby();
}

TEST_F(CustomMatchJourney, AHostWhoIsStillInTheOlderTutorialFightsLikeHisGuest) {
  StartClient({.player = "veteran", .config = R"({"featureFlags": {"new_tutorial_enabled": {"isEnabled": false}}})"});
  const auto all = MetaServer::Profile()->clientInfo->completedTutorials;
  // Leaves the player in the middle of the older tutorial. Equal checksums show that this doesn't
  // make his battle differ from the guest's. The saved list is put back before the battle is lost.
  MetaServer::ModifyClientInfo([](auto& info) { info.completedTutorials = {1, 6, 11}; });
  GetReadyWith(AddPerson(battle::BattleMode::CustomMatch1X1));
  Until([] { return IsOnline() && Frame().Number() > 70; }, "the battle");
  ExpectEqualChecksums();
  MetaServer::ModifyClientInfo([&](auto& info) { info.completedTutorials = all; });
  Lose();
  ExpectLobby();
}

TEST_F(CustomMatchJourney, ABattleThatNeverBeginsLeavesNoWindowAboutTheConnection) {
  StartClient();
  auto& guest = AddPerson(battle::BattleMode::CustomMatch1X1);
  guest.lastStep = OnlinePerson::LastStep::Load;
  GetReadyWith(guest);
  // The line is cut once a session exists but before the battle begins, as the guest stops at the
  // step Load. The apology must then be the last word, with no reconnect window left over the
  // menu.
  Until([] { return lockstep::SessionRunner::Default() != nullptr; }, "the game");
  Weather.isCut = true;
  CloseApology(SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected());
  ExpectGone("ReconnectUIWindowCritical");
  ExpectLobby();
}

TEST_F(CustomMatchJourney, WhoeverHasGoneTheGuestFightsOnOrIsToldAndCanLeave) {
  const struct {
    const char* name;
    std::function<void(OnlinePerson& host)> go;
    bool canFightOn;
    bool wantsClick;
  } cases[] = {
      {"the host closes his game", [](auto& host) { host.Leave(); }, true, false},
      {"the host's line breaks", [](auto& host) { host.weather.isCut = true; }, true, false},
      {"the relay ends", [this](auto&) { Relay.Server.SendAllAway(); }, false, false},
      {"the relay falls silent", [this](auto& host) { Weather.isCut = host.weather.isCut = true; }, false, true},
  };
  StartClient();
  AllowError("ReturnToMetaAfterReconnectFailed");
  int room = 4321;
  for (const auto& [name, go, canFightOn, wantsClick] : cases) {
    SCOPED_TRACE(name);
    auto& host = AddPerson(battle::BattleMode::CustomMatch1X1);
    host.makesRoom = true;
    host.habit = &BehaveAsHost;
    // Counts up from 4322, so a case never meets the room of the one before.
    host.Enter(std::to_string(++room));
    Until([&] { return host.client.CurrentRoom() && CustomRoom(host.client).GetMode(); }, "the room");
    host.partner->Ask(calls::SendCustomMatchInvite, MetaServer::Profile()->Id(), std::to_string(room),
                      BattleMode::CustomPvpMode1X1);
    Click("Invitation/ApplyButton");
    Click("ReadyButton");
    Until([&] { return IsOnline() && host.IsFighting() && Frame().Number() > 70; }, "the battle");

    go(host);
    // Leaves time for a lost line to be noticed. Where the battle can go on, the player ends it by
    // losing; where the relay has fallen silent, the exit button has to be clicked first, and the
    // apology follows.
    Wait(8s);
    EXPECT_EQ(IsOnline(), canFightOn);
    EXPECT_EQ(Find("ReconnectUIWindowCritical") != nullptr, wantsClick);
    if (canFightOn) Lose();
    if (wantsClick) Click("ReconnectUIWindowCritical/ExitButton");
    if (!canFightOn) CloseApology(SomethingWentWrongPayload(SomethingWentWrongSeverity::GameplayDisconnect));
    ExpectLobby();
    Weather.isCut = false;
    SendEverybodyAway();
    Wait(1s);
  }
}

TEST_F(CustomMatchJourney, AGuestBringsOnlyWhatSomebodyCouldHave) {
  const std::pair<const char*, void (*)(battle::RoomPlayerProfile&)> cases[] = {
      {"a level that no card has", [](auto& profile) { profile.cardLevels[0] = 99; }},
      {"a level that no building has", [](auto& profile) { profile.buildingCardLevels.at(0) = 99; }},
      {"a coat of another card", [](auto& profile) { profile.skins[0] = profile.cards[1] + "_winter"; }},
      {"one card many times",
       [](auto& profile) {
         const auto data = *profile.TryGetCardData(profile.cards[0]);
         profile.AddCard(data);
       }},
  };
  StartClient();
  AllowError("isn't what his profile gives");
  AllowError("Level modifier for card level 99 not found");  // on his own device
  for (const auto& [name, forge] : cases) {
    SCOPED_TRACE(name);
    auto& guest = AddPerson(battle::BattleMode::CustomMatch1X1);
    guest.forgesProfile = forge;
    GetReadyWith(guest);
    Wait(1min);  // for a profile that counts, and then for his army
    // The player isn't told of the forged profile: for him the guest counts as one who never
    // connected.
    CloseApology(SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected());
    ExpectLobby();
  }
}

// The window is kept, and the backend hasn't told yet who sits there.
TEST_F(CustomMatchJourney, ARoomDoesNotShowThePlayersOfTheLastOne) {
  StartClient({.player = "returning"});
  const auto enter = [this](const std::string& number) {
    auto& host = AddPerson(battle::BattleMode::CustomMatch2X2);
    // The number in the name tells the two hosts apart, and so shows a leftover player of the
    // first room in the second.
    StandIn().EditProfile(host.id, [&](auto& profile) { profile.info->name = "HostOf" + number; });
    host.makesRoom = true;
    host.habit = [](OnlinePerson& person) {
      CustomRoom room(person.client);
      room.GetMode() ? room.SeatNewcomers() : room.SetMode(BattleMode::CustomPvpMode2X2);
    };
    host.Enter(number);
    Click("RoomIdInput");
    Type(number);
    Click("SubmitButton");
    Expect("Seats");
    Until([&] { return CustomRoom(host.client).PlayersByIndex().size() == 2; }, "the player's seat");
    return CustomRoom(host.client);
  };
  // Clicked once, as leaving a room leads back to the input of the number, where the second enter
  // starts.
  for (const auto* const button : {"BattleButton", "Training/Available", "FindGameButton"}) Click(button);
  auto first = enter("4321");
  Expect("Seats", "HostOf4321");
  first.BeginReadiness();
  Expect("ReadinessView", "HostOf4321");
  Close();
  ClickText("Leave");

  // Holds back the answer about who the second host is. Until it comes, the seats and the
  // readiness view must show nobody; a player there would be one of the first room.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::FindPlayerById);
  auto second = enter("5432");
  EXPECT_FALSE(Find("Seats/PlayerView"));
  second.BeginReadiness();
  Hover("ReadyButton");
  EXPECT_FALSE(Find("ReadinessView/PlayerView"));
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("ReadinessView", "HostOf5432");
  Close();
  ClickText("Leave");
  ExpectGone("RoomIdText");
}

}  // namespace
}  // namespace game::custom_match
