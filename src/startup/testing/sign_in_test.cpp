/*
 * Runs the whole client from its first scene against a backend in the same process and checks
 * which critical window the player sees when signing in goes wrong, and that it goes away
 * afterwards. StartBackend starts or replaces the backend and, the first time, makes the settings
 * that StartClient needs, so it comes first unless a test fills _settings itself.
 * TestClient::RunUntil and Pass then move the client on, while the tests change the backend's
 * state or raise events by hand. What the client has done is read from its windows, its services
 * and the shared TestLog.
 */
#include <gmock/gmock.h>
#include <grpcpp/generic/async_generic_service.h>
#include <grpcpp/server.h>
#include <grpcpp/server_builder.h>
#include <openssl/pem.h>
#include <openssl/x509.h>

#include <algorithm>
#include <optional>

#include "backend/backend.h"
#include "features/login/first_answers.h"
#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "meta/config/cache_storage.h"
#include "net/testing/kept_port.h"
#include "net/testing/test_client.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/player/profile.h"
#include "services/scenes/scene_names.h"
#include "startup/connection.h"
#include "startup/init.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::HasSubstr;

// The client in its first scene, with a backend that may change its mind.
class SignInTest : public ::testing::Test {
 protected:
  SignInTest() {
    // CountAttempts searches the whole log, so lines of an earlier test must not stay in it.
    TestLog::Install().Clear();
    RegisterClientClasses();
    Assets::UseFolder(Application::ContentFolder());
    PlayerPrefs::Open(_folder.Path() / "preferences.json");
  }
  // The client is told to end and its frames stop before its services are disposed. The second
  // shutdown is for work that disposing the services or clearing the scenes may have left in the
  // loop.
  ~SignInTest() override {
    _end.Cancel();
    FrameLoop::Shutdown();
    if (_services) _services->Dispose();
    GlobalServices::Reset();
    Scenes::Clear();
    FrameLoop::Shutdown();
  }

  // Port and players' folder stay the same over a restart, so a running client finds the new
  // backend at the old address and its player is still known there. An oldestVersion of 1 makes
  // the backend turn this client away as too old.
  void StartBackend(int oldestVersion = 0) {
    _backend.reset();
    _backend.emplace(Backend::Options{
        .players = _folder.Path() / "players", .grpcPort = _grpcPort.Number(), .oldestVersion = oldestVersion});
    // A running client already holds the settings, so a restart keeps them, as it does those a
    // test has put in place.
    if (_settings) return;
    _settings = std::make_shared<ServerSettings>(FromJson<ServerSettings>(
        Format(R"({{"_cdnBaseUrl": "http://127.0.0.1:{0}/configs", "_localGrpcUrl": "127.0.0.1:{1}",
                                             "_connection": {{"useGrpc": true, "callTimeoutInSeconds": 30}}}})",
               _backend->WebPort(), _backend->GrpcPort())));
  }

  void StartClient() {
    _client = Start([this]() -> Task<> {
      // This is the task, not the scene. It is awaited again below for each part and gives the
      // same scene.
      const auto scene = Assets::LoadScene("Scenes/Init", "Init");
      const auto starter = (co_await scene)->GetComponentInChildren<ServiceStarter>();
      ContainerBuilder builder;
      starter->Configure(builder, _settings);
      // The test keeps its own hold on the credentials, so it can read them or put in those of
      // another player.
      builder.RegisterInstance<ICredentialStore>(_credentials);
      builder.RegisterInstance<ICacheStorage>(New<LocalCacheStorage>(_folder.Path()));
      login::RegisterFirstAnswers(builder);
      // Kept in the fixture before the start begins, because IsInGame asks these services while
      // RunStartup is still under way.
      _services = builder.Build();
      co_await RunStartup(_services,
                          {(co_await scene)->GetComponentInChildren<AudioInitializer>(),
                           (co_await scene)->GetComponentInChildren<IntroView>(),
                           (co_await scene)->GetComponentInChildren<UIServiceCritical>()},
                          New<LoadingFunnelCollectingData>(LoadingFunnelStage::BuildContainer), _end.Token());
    });
  }
  // False until the container has been built, so tests may ask from the first frame on.
  bool IsInGame() const { return _services && _services->Resolve<ILoadingStage>()->IsStartupOver; }
  template <class Window>
  static bool IsShown() {
    const auto window = UIServiceCritical::FindTopWindow(
        [](const auto& one) { return dynamic_cast<const Window*>(&one) && one.Shown().value_or(false); });
    return static_cast<bool>(window);
  }

  // Members go in reverse order: the folder is declared first so that it outlives the backend and
  // the services, which keep files in it.
  const TemporaryFolder _folder;
  const std::shared_ptr<MemoryCredentials> _credentials = New<MemoryCredentials>();
  const KeptPort _grpcPort;
  std::shared_ptr<ServerSettings> _settings;
  std::optional<Backend> _backend;
  std::shared_ptr<Resolver> _services;
  CancellationTokenSource _end;
  Task<> _client;
};

// Counts since the log was cleared, so callers compare two counts. The search goes on one
// character after each match, or it would find the same one forever.
int CountAttempts() {
  const auto log = TestLog::Install().Text();
  int count = 0;
  for (auto at = log.find("Connecting to server"); at != std::string::npos;
       at = log.find("Connecting to server", at + 1))
    ++count;
  return count;
}

TEST_F(SignInTest, ThePlayerIsToldWhatIsWrongAndLetInAfterwards) {
  // Each trouble has a way to begin, the window that must tell of it and a way to end. The first
  // one meets the client at its start, the others in the running game.
  const struct {
    std::function<void()> begin;
    std::function<bool()> isTold;
    std::function<void()> end;
  } troubles[] = {
      {[&] { _backend.reset(); }, &IsShown<ReconnectMetaUIWindowCritical>, [&] { StartBackend(); }},
      {[&] { _backend->SetStatus({ServerStatus::Mode::Maintenance, ToEpochMilli(DeviceClock::UtcNow()) + 60'000}); },
       &IsShown<MaintenancePopup>, [&] { _backend->SetStatus({}); }},
      {[&] { StartBackend(1); }, &IsShown<UpdateRequiredPopup>, [&] { StartBackend(); }},
  };
  // Needed although the first trouble takes the backend away at once: without it StartClient would
  // have no settings.
  StartBackend();
  for (const auto& trouble : troubles) {
    trouble.begin();
    if (!_client) StartClient();  // later troubles come in the middle of the game
    EXPECT_TRUE(TestClient::RunUntil(trouble.isTold)) << TestLog::Install().Text();
    // Only attempts made after the window has appeared count. Fewer than ten in ten seconds means
    // that the client pauses between them.
    const int before = CountAttempts();
    TestClient::Pass(10s);
    EXPECT_LT(CountAttempts() - before, 10) << "a backend in trouble isn't stormed";
    trouble.end();
    EXPECT_TRUE(TestClient::RunUntil([&] { return IsInGame() && !trouble.isTold(); })) << TestLog::Install().Text();
  }
  // The stored secret must not turn up in the log. If no login had stored one, at would throw, so
  // the check can't pass for lack of a secret.
  EXPECT_EQ(TestLog::Install().Text().find(_credentials->values.at("SecretLocal")), std::string::npos);
}

template <class T>
std::string ToPem(T write) {
  const std::unique_ptr<BIO, decltype(&BIO_free)> text(BIO_new(BIO_s_mem()), &BIO_free);
  write(text.get());
  char* begin = nullptr;
  // The pointer leads into the BIO's own memory, which has no closing zero. The string is copied
  // with its size before text is freed on return.
  const auto size = BIO_get_mem_data(text.get(), &begin);
  return {begin, static_cast<std::size_t>(size)};
}

// A key, and a certificate for this machine that only its owner vouches for.
grpc::SslServerCredentialsOptions::PemKeyCertPair MakeOwnCertificate() {
  const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(EVP_RSA_gen(2048), &EVP_PKEY_free);
  const std::unique_ptr<X509, decltype(&X509_free)> certificate(X509_new(), &X509_free);
  // Valid from an hour ago until an hour from now, so the date is in order and only the issuer is
  // left as a reason to refuse it.
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
  auto* const name = X509_get_subject_name(certificate.get());
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("127.0.0.1"), -1, -1, 0);
  // Issuer and subject are the same, which makes the certificate self-signed. The name is copied
  // here, so it has to be complete by now.
  X509_set_issuer_name(certificate.get(), name);
  X509_set_pubkey(certificate.get(), key.get());
  // Signing comes last because the signature covers the fields set above; a later change would
  // make it invalid.
  X509_sign(certificate.get(), key.get(), EVP_sha256());
  return {ToPem([&](BIO* text) { PEM_write_bio_PrivateKey(text, key.get(), nullptr, nullptr, 0, nullptr, nullptr); }),
          ToPem([&](BIO* text) { PEM_write_bio_X509(text, certificate.get()); })};
}

// Doesn't ask whether the window is shown, only what its labels say, so a test that cares about
// that has to check IsShown as well.
bool SpeaksOfTheDate() {
  const auto labels = UIServiceCritical::Get<ReconnectMetaUIWindowCritical>()->GetComponentsInChildren<Label>(true);
  return std::ranges::any_of(labels, [](const auto& label) {
    return label->GetText() == Translate("PopupsMessages/CONNECTION_UNPROVEN_TEXT");
  });
}

TEST_F(SignInTest, AServerThatCannotProveItselfGetsNoLoginAndThePlayerHearsOfHisDate) {
  grpc::SslServerCredentialsOptions proof;
  proof.pem_key_cert_pairs.push_back(MakeOwnCertificate());
  grpc::CallbackGenericService service;
  grpc::ServerBuilder builder;
  int port = 0;
  // Port 0 lets the system choose a free one. It is written to port during BuildAndStart, so the
  // settings can only be made afterwards.
  builder.AddListeningPort("127.0.0.1:0", grpc::SslServerCredentials(proof), &port);
  builder.RegisterCallbackGenericService(&service);
  const auto server = builder.BuildAndStart();
  ASSERT_TRUE(server);
  _settings = std::make_shared<ServerSettings>(FromJson<ServerSettings>(
      Format(R"({{"_localGrpcUrl": "https://127.0.0.1:{0}", "_connection": {{"useGrpc": true}}}})", port)));
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil(&IsShown<ReconnectMetaUIWindowCritical>)) << TestLog::Install().Text();
  EXPECT_TRUE(SpeaksOfTheDate());
}

TEST_F(SignInTest, WhoHasPutHisDateRightHearsNoMoreOfIt) {
  StartBackend();
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil([&] { return IsInGame(); })) << TestLog::Install().Text();
  const auto services = MetaServer::Instance()->Services();
  // Raised by hand to bring up the text about the date without a real bad certificate. Only the
  // login that follows should take it away.
  services->OnAuthenticatedFail.Raise(ServerException(std::make_exception_ptr(Exception("A bad certificate"))));
  EXPECT_TRUE(SpeaksOfTheDate());
  _backend.reset();
  // The client has to notice the loss before the backend returns; otherwise it might not sign in
  // again, and the text would stay.
  ASSERT_TRUE(TestClient::RunUntil([&] { return services->IsDisconnected(); }));
  StartBackend();
  EXPECT_TRUE(TestClient::RunUntil([] { return !SpeaksOfTheDate(); })) << TestLog::Install().Text();
}

TEST_F(SignInTest, ABattleIsNotCoveredWhileTheBackendIsAway) {
  StartBackend();
  StartClient();
  // Battles begin once the lobby has loaded.
  ASSERT_TRUE(TestClient::RunUntil([&] { return IsInGame() && !IsShown<LoadingScreenMainUIWindowCritical>(); }))
      << TestLog::Install().Text();
  const auto lobby = Scenes::Active();
  // The battle scene exists from here on, but the lobby stays the active one until SetActive.
  // Which scene is active decides whether the windows may show.
  const auto battle = Scenes::Create(std::string(SceneName::Coastlane));
  _backend->SetStatus({ServerStatus::Mode::Maintenance, ToEpochMilli(DeviceClock::UtcNow()) + 60'000});
  ASSERT_TRUE(TestClient::RunUntil(&IsShown<MaintenancePopup>));  // while the battle is still loading
  Scenes::SetActive(battle);
  TestClient::Pass(std::chrono::seconds(1));
  EXPECT_FALSE(IsShown<MaintenancePopup>());
  // Now the connection itself is lost. The client stays disconnected for twenty seconds of battle
  // without a window, and the window appears once the lobby is active again.
  _backend.reset();
  ASSERT_TRUE(TestClient::RunUntil([] { return MetaServer::Instance()->Services()->IsDisconnected(); }));
  TestClient::Pass(std::chrono::seconds(20));
  EXPECT_FALSE(IsShown<ReconnectMetaUIWindowCritical>());

  // No login need fail for that: without a network there is none.
  Scenes::SetActive(lobby);
  TestClient::Pass(std::chrono::seconds(1));
  EXPECT_TRUE(IsShown<ReconnectMetaUIWindowCritical>());

  // Who must update isn't told that he only has to wait.
  Scenes::SetActive(battle);
  StartBackend(1);
  TestClient::Pass(std::chrono::seconds(20));
  EXPECT_FALSE(IsShown<UpdateRequiredPopup>());
  Scenes::SetActive(lobby);
  TestClient::Pass(std::chrono::seconds(1));
  EXPECT_TRUE(IsShown<UpdateRequiredPopup>());
  Scenes::SetActive(battle);
  TestClient::Pass(std::chrono::seconds(1));
  EXPECT_FALSE(IsShown<UpdateRequiredPopup>());

  Scenes::SetActive(lobby);
  TestClient::Pass(std::chrono::seconds(1));
  protomodel::rpc::RpcError trouble;
  trouble.type = protomodel::rpc::RpcErrorType::Technical;
  MetaServer::Instance()->Services()->OnAuthenticatedFail.Raise(ServerException(trouble));
  // Checked without a frame in between, so the popup has to be up as soon as the event has been
  // raised.
  EXPECT_TRUE(IsShown<WidgetPopupInfo>());
  Scenes::SetActive(battle);
  TestClient::Pass(std::chrono::seconds(1));
  EXPECT_FALSE(IsShown<WidgetPopupInfo>());
}

TEST_F(SignInTest, WhoeverIsTurnedAwayAtTheStartCanAnswerThePopup) {
  StartBackend(1);
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil(&IsShown<UpdateRequiredPopup>)) << TestLog::Install().Text();
  bool isStoreOpen = false;
  const auto links = Application::UrlOpenings().Subscribe(
      [&](const std::string& address) { isStoreOpen = address == Translate("Links/STORE"); });
  const auto button = UIServiceCritical::Get<UpdateRequiredPopup>()->GetComponentInChildren<Button>();
  // Clicks again at each question, because the popup may still be moving and a click may take
  // effect only in a later frame. Corners 0 and 2 lie opposite each other, so (100, 40) and (300,
  // 100) give the middle (200, 70).
  EXPECT_TRUE(TestClient::RunUntil([&] {
    const auto corners = button->GetRect()->WorldCorners();
    PointerInput::Move({(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2});
    PointerInput::Press();
    PointerInput::Release();
    return isStoreOpen;
  }));
}

TEST_F(SignInTest, WhoeverStartsDuringMaintenanceTriesOneLoginAtATime) {
  StartBackend();
  // Set before the client starts, so its very first login meets the maintenance. The end lies
  // 60'000 ms ahead, well beyond the twenty seconds in which attempts are counted.
  _backend->SetStatus({ServerStatus::Mode::Maintenance, ToEpochMilli(DeviceClock::UtcNow()) + 60'000});
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil(&IsShown<MaintenancePopup>)) << TestLog::Install().Text();
  const int before = CountAttempts();
  TestClient::Pass(20s);
  EXPECT_LE(CountAttempts() - before, 4);
  _backend->SetStatus({});
  EXPECT_TRUE(TestClient::RunUntil([&] { return IsInGame() && !IsShown<MaintenancePopup>(); }))
      << TestLog::Install().Text();
}

TEST_F(SignInTest, AnotherDeviceInTheMiddleOfTheLoginDoesntEndTheGame) {
  StartBackend();
  // Replaces the settings made by StartBackend to shorten the call timeout from 30 to 5 seconds,
  // as one call is going to stay without an answer.
  _settings = std::make_shared<ServerSettings>(FromJson<ServerSettings>(
      Format(R"({{"_localGrpcUrl": "127.0.0.1:{0}", "_connection": {{"useGrpc": true, "callTimeoutInSeconds": 5}}}})",
             _backend->GrpcPort())));
  const TestClient other(*_settings);
  ASSERT_TRUE(other.Connect());
  // Both clients now sign in as the same player. This has to happen before the client starts and
  // reads its credentials.
  _credentials->values = other.credentials->values;
  // The missing answer to GetConfig holds the client in the middle of its login. Meanwhile the
  // other device signs in anew, and only then does the backend answer again.
  _backend->SetTrouble(Backend::Trouble::Silent, RpcMethod::GetConfig);
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil([&] { return _backend->HasMetTrouble(); }));
  other.services->Disconnect();
  ASSERT_TRUE(other.Connect());
  _backend->SetTrouble(Backend::Trouble::None);
  EXPECT_TRUE(TestClient::RunUntil([&] { return IsInGame(); })) << TestLog::Install().Text();
}

TEST_F(SignInTest, WhoeverPlaysElsewhereStaysOutUntilHeWantsBackIn) {
  StartBackend();
  StartClient();
  ASSERT_TRUE(TestClient::RunUntil([&] { return IsInGame(); })) << TestLog::Install().Text();
  const auto id =
      UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>()->IdVersion()->GetComponent<Label>()->GetText();
  EXPECT_THAT(id, HasSubstr(MetaServer::Profile()->Tag()));

  const TestClient other(*_settings);
  // Copied before Connect, so that the second client comes in as the same player and pushes the
  // first one out.
  other.credentials->values = _credentials->values;
  ASSERT_TRUE(other.Connect());
  EXPECT_TRUE(TestClient::RunUntil(&IsShown<ConcurrentAccessPopup>));
  // Time for a client that reconnects by itself to do so. It must not, or the two devices would
  // push each other out in turn.
  TestClient::Pass(std::chrono::seconds(20));
  EXPECT_TRUE(MetaServer::Instance()->Services()->IsDisconnected());
  EXPECT_TRUE(other.services->IsAuthenticated());

  // He may come back in the middle of maintenance, and then only has to wait.
  _backend->SetStatus({ServerStatus::Mode::Maintenance, ToEpochMilli(DeviceClock::UtcNow()) + 60'000});
  UIServiceCritical::Get<ConcurrentAccessPopup>()->OnReconnectClick.Raise();
  EXPECT_TRUE(TestClient::RunUntil(&IsShown<MaintenancePopup>));
  TestClient::Pass(std::chrono::seconds(20));
  EXPECT_FALSE(IsShown<ConcurrentAccessPopup>());
  _backend->SetStatus({});
  // Both conditions are needed: the popup could vanish without a connection, and a connection
  // could leave the popup standing.
  EXPECT_TRUE(TestClient::RunUntil(
      [&] { return !MetaServer::Instance()->Services()->IsDisconnected() && !IsShown<MaintenancePopup>(); }));
  EXPECT_FALSE(IsShown<ConcurrentAccessPopup>());
}

}  // namespace
}  // namespace game
