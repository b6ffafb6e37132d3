#include "net/settings/server_settings.h"

#include <gtest/gtest.h>

#include "net/settings/distance.h"
#include "platform/core/errors.h"
#include "platform/core/json.h"

namespace game {
namespace {

TEST(ServerSettingsTest, KnowsTheAddressesOfEachEnvironment) {
  // The two blank entries behave differently: the local one gives way to the default, the custom
  // one comes back as it is.
  auto settings = FromJson<ServerSettings>(
      R"({"_server": 1, "_localUrl": " ", "_developmentUrl": "dev", "_productionGrpcUrl": "prod", "_customUrl": " ",
          "_cdnBaseUrl": "B", "_pingDelaySeconds": 0.5, "_connection": {"useGrpc": true}})");
  const std::optional<std::string> none;
  const std::string fallback = "http://127.0.0.1:7350";
  const struct {
    ServerType server;
    std::optional<std::string> url, grpcUrl, masterUrl;
  } cases[] = {{ServerType::Local, fallback, fallback, none},
               {ServerType::Development, "dev", none, none},
               {ServerType::Production, none, "prod", none},
               {ServerType::Beta, none, none, none},
               {ServerType::Custom, " ", "", ""}};
  for (const auto& one : cases) {
    settings.SetServer(one.server);
    EXPECT_EQ(settings.ServerUrl(), one.url) << ToString(one.server);
    EXPECT_EQ(settings.ServerGrpcUrl(), one.grpcUrl) << ToString(one.server);
    EXPECT_EQ(settings.MasterServerUrl(), one.masterUrl) << ToString(one.server);
  }
  EXPECT_EQ(settings.GetConfigUrl("U", "H", "S"), "B/S/U/H");
  EXPECT_EQ(settings.PingDelay(), 0.5F);
  // The JSON above has no save period, and the getter turns the 0 into 1.
  EXPECT_EQ(settings.SavePeriod(), 1);
  EXPECT_TRUE(settings.Connection().useGrpc);
  EXPECT_THROW(ServerSettings::Load("/nowhere/settings.json"), Exception);
}

TEST(ServerSettingsTest, OnlyNearBackendsAreSpokenToInTheClear) {
  // The hosts lie on both sides of the networks' borders, such as 172.31 and 172.32. Names that
  // only begin like a near address count as the internet, and so does "10.1", since inet_pton
  // wants four parts.
  const struct {
    std::string host;
    Distance distance;
  } cases[] = {
      {"127.0.0.1", Distance::ThisMachine},       {"localhost", Distance::ThisMachine},
      {"10.255.0.1", Distance::PrivateNetwork},   {"172.16.0.1", Distance::PrivateNetwork},
      {"172.31.255.9", Distance::PrivateNetwork}, {"192.168.1.5", Distance::PrivateNetwork},
      {"169.254.7.7", Distance::PrivateNetwork},  {"172.32.0.1", Distance::Internet},
      {"11.0.0.1", Distance::Internet},           {"192.169.1.5", Distance::Internet},
      {"127.example.com", Distance::Internet},    {"192.168.1.5.example.com", Distance::Internet},
      {"localhost.example", Distance::Internet},  {"10.1", Distance::Internet},
  };
  for (const auto& [host, distance] : cases) {
    EXPECT_EQ(DistanceTo(host), distance) << host;
    ServerSettings settings;
    settings.SelectStandIn(host, 7350);
    const auto url = settings.ServerGrpcUrl().value_or("");
    EXPECT_EQ(url.starts_with("https://"), distance == Distance::Internet) << url;
    // The URL has a scheme and a port by now, which must not change the verdict on its host.
    EXPECT_EQ(DistanceTo(url), distance) << url;
  }
}

}  // namespace
}  // namespace game
