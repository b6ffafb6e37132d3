#include <gmock/gmock.h>

#include "net/testing/test_client.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace protomodel::rpc;

TEST(ConnectionTest, Smoke) {
  FrameServer server({.received = [](const ClientConnection& client, const Frame& frame) {
    Frame answer = frame;
    LoginResponse login;
    login.playerId = "me";
    login.secret = "s";
    if (frame.method == RpcMethod::SignUp || frame.method == RpcMethod::SignIn) answer.payload = protomodel::Any::Pack(login);
    if (frame.method == RpcMethod::SetNation) answer.payload = protomodel::Any::Pack(SetNationResponse());
    client->Send(answer);
  }});
  ServerSettings settings;
  settings.SetGrpcUrl("127.0.0.1:" + std::to_string(server.GrpcPort()));
  settings.SetConnection({.useGrpc = true, .callTimeoutInSeconds = 10});
  TestClient client(settings);
  const auto connected = client.services->ConnectImmediate();
  ASSERT_TRUE(TestClient::RunUntil([&] { return connected.IsDone(); }));
  EXPECT_TRUE(connected.Result().isConnected);
  const auto answer = client.services->Send<SetNationResponse>(RpcMethod::SetNation, SetNationRequest());
  ASSERT_TRUE(TestClient::RunUntil([&] { return answer.IsDone(); }));
  EXPECT_TRUE(answer.Result());
}

}  // namespace
}  // namespace game
