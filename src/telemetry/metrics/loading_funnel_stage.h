// The stages by which the way into the game is measured, and how any feature reports one.
#pragma once

#include <cstdint>

#include "platform/core/object.h"

namespace game {

// Metrics send them by name, and their times in this order.
enum class LoadingFunnelStage : std::uint8_t {
  Awake,
  BuildContainer,
  AssetProviderInit,
  RuntimeConfigBuilderInit,
  DelayedAppearingTargetDisplayInit,
  LanguageFallbackFontAssetResolver,
  MetaServerInitialize,
  PrewarmShaderVariants,
  LoadAudio,
  LoadVisualConfigs,
  AfterLoadVisualConfigs,  // 10
  UiServiceCriticalInit,
  LoadingScreenMainUIInit,
  TutorialControllerInit,
  AfterTutorialControllerInit,
  StartDetectRegion,
  TermsOfService,
  AppTrackingInit,
  RequestAdvertisingId,
  NotEnoughRamPopup,
  SocialAuthentication,  // 20
  UserChooseLoginOption,
  ConnectToServer,
  UIServiceInit,
  SettingsInit,
  PCSocialAuthentication,
  VideoAdsInit,
  AnalyticsInit,
  AfterAnalyticsInit,
  StartLoadAllRemoteAssets,
  BeforeNewTutorialCheck,  // 30
  AfterNewTutorialCheck,
  BeforeOldTutorialCheck,
  AfterOldTutorialCheck,
  AfterTutorialRun,
  StartTutorial,
  PreloadingServicesPrepared,
  MatchStateCreated,
  BeginMatchSuccess,
  ResourcesWarmedAndPreloaded,
  MusicBanksLoaded,  // 40
  BeforeTutorialSceneLoad,
  AfterTutorialSceneLoad,
  BattleHudOpened,
  LocalGameInternalStarted,
  GameStateChangeToBattle,
  TutorialActivated,
  BattleStartAnalyticsSent,
  NeedSent,
  CameraViewInit,
  LoadingScreenHided,  // 50
  BeforeSessionRecording,
  AfterSessionRecording,
  BeforeRootControllerRun,
  AfterRootControllerRun,
  LoadScene,
  CountOfElements,  // once the last; a stage like any other
  BeforeAuth,
  LoginChoosing,
  LoginChosen,
  AuthRequestPassed,  // 60
  WasConnectedToServer,
  RemoteAssetsLoadingStarted,
  SceneDownloadingAssetStarted,
  SceneDownloadingAssetFinished,
  SceneValidation,
  SceneInvalid,
  SceneLoadingStarted,
  SceneLoadingFinished,
  SceneUnloadingStarted,
  SceneUnloadingFinished,  // 70
  SceneActivationStarted,
  SceneActivationFinished,
  AudioInitialization,
  BeforeLocalizationLoad,
  LocalizationLoad,
  AfterLocalizationLoad,
};

class ILoadingFunnelStageSetter : public virtual Object {
 public:
  virtual void SetCurrentStage(LoadingFunnelStage stage) = 0;
  // For a stage that is measured by itself, beside the one that runs.
  virtual void AddTime(LoadingFunnelStage stage, std::int64_t milliseconds) = 0;
};

}  // namespace game
