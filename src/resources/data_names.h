#pragma once

// Names that the program looks up in its data. The program and the data builder share them. Most are looked up by their
// hash: HashName(Names::kTitlePage).

namespace Kovra::Names
{
// Files

inline constexpr const char *kCommonFile = "Misc\\Common.asr";
/// Resources shared by all levels, and unloaded with them: characters, weapons, sounds. Loaded before the level's own
/// file.
inline constexpr const char *kLevelsFile = "Chars\\Common.pc";
inline constexpr const char *kStreamedSoundsFile = "Sounds\\StreamingSounds.ssm";
inline constexpr const char *kMusicFile = "Sounds\\Music.ssm";
inline constexpr const char *kSoundsFile = "Sounds\\GmSnd.asr";
inline constexpr const char *kMenuSoundsFile = "GUIMenu\\GUIAudio.asr";
inline constexpr const char *kMenuTexturesFile = "GUIMenu\\GUIMenuCommon.asr";
inline constexpr const char *kStartupPagesFile = "GUIMenu\\Legal.gui";
inline constexpr const char *kFrontEndPagesFile = "GUIMenu\\Frontend.gui";
inline constexpr const char *kLevelPagesFile = "GUIMenu\\in_game.gui";
inline constexpr const char *kOptionsPagesFile = "GUIMenu\\Options.gui"; // for the front end and for levels
inline constexpr const char *kGlobalPagesFile = "GUIMenu\\global.gui";   // for the front end and for levels
inline constexpr const char *kLoadingPagesFile = "GUIMenu\\loading.gui"; // when loading the front end or a checkpoint
inline constexpr const char *kLevelLoadingPagesFile = "GUIMenu\\Loadout.gui"; // when loading a level

/// In the format of "Core.StartGame". Menus only list missions with "LVL01" to "LVL05" in their name.
inline constexpr const char *kFortLevel = "Fort/Fort_LVL01";
inline constexpr const char *kBenchmarkFile = "envs/Benchmark_Vuzu/B01_Benchmark_Vuzu.pc";

// Pages

inline constexpr const char *kLogoPage = "LogoPage";
inline constexpr const char *kLegalPage = "LegalPage";
inline constexpr const char *kFrontEndLoadingPage = "FrontEndLoadingPage";
inline constexpr const char *kTitlePage = "TitlePage";
inline constexpr const char *kMainMenuPage = "MainMenuPage";
inline constexpr const char *kMessageBoxPage = "MessageBox";
inline constexpr const char *kLevelLoadingPage = "Loadout";
inline constexpr const char *kLoadoutPage = "Weapons";           // choice of weapons and items
inline constexpr const char *kMatchLoadoutPage = "MatchWeapons"; // choice of weapons during a match
inline constexpr const char *kChallengePage = "Challenge";
inline constexpr const char *kLevelChangePage = "LevelChange";
inline constexpr const char *kBenchmarkLoadingPage = "BenchmarkLoadingPage";
/// Background page, shown below the pages that request it. It stays while one of them replaces another.
inline constexpr const char *kBackdropPage = "Backdrop";
inline constexpr const char *kPausePage = "Pause";
inline constexpr const char *kOptionsPage = "Options";
inline constexpr const char *kDifficultyPage = "Difficulty";
inline constexpr const char *kDifficultyMixPage = "DifficultyMix";
inline constexpr const char *kCampaignPage = "Campaign";
inline constexpr const char *kMissionsPage = "Missions";
inline constexpr const char *kStartDifficultyPage = "StartDifficulty"; // difficulty of a new game
inline constexpr const char *kStartMixPage = "StartMix";               // custom difficulty of a new game
inline constexpr const char *kCoopMenuPage = "Together";               // co-op games
inline constexpr const char *kMatchMenuPage = "Versus";                // matches
inline constexpr const char *kBrowserPage = "Browser";
inline constexpr const char *kBrowserFilterPage = "BrowserFilter";
inline constexpr const char *kCoopSettingsPage = "HostMission"; // settings of a co-op game
inline constexpr const char *kMatchSettingsPage = "HostMatch";  // settings of a match
inline constexpr const char *kMatchRulesPage = "MatchRules";
inline constexpr const char *kLobbyPage = "Lobby";         // lobby with one team
inline constexpr const char *kTeamLobbyPage = "TeamLobby"; // lobby with two teams
inline constexpr const char *kInvitePage = "Invite";
inline constexpr const char *kPressKeyPage = "PressKey";
inline constexpr const char *kPressButtonPage = "PressButton"; // of the pad
inline constexpr const char *kHUDPage = "HUD";
inline constexpr const char *kMapPage = "Map";
inline constexpr const char *kScopePage = "Scope";
inline constexpr const char *kBinocularsPage = "Binoculars";
inline constexpr const char *kGameOverPage = "GameOver";
inline constexpr const char *kMissionCompletePage = "MissionComplete";

/// Category and name of the blueprint with the key of each page's heading, by the page's name.
inline constexpr const char *kMenuHeadings = "MenuHeader";

/// Blueprint of the player's loadout for a level (game/characters/loadout.h).
inline constexpr const char *kPlayerLoadout = "Player";

// Textures

inline constexpr const char *kPointerTexture = "\\mouse_pointers\\arrow.dds";
inline constexpr const char *kConsoleTexture = "\\console\\consbk.dds";

// Sets of screen effect layers

inline constexpr const char *kWorldPicture = "Picture.World";         // active from the start of a level
inline constexpr const char *kLowHealthPicture = "Picture.LowHealth"; // stronger as the player's health falls

inline constexpr const char *kWhistleSound = "Speech.Whistle"; // played before each spoken line

// Particle effects. Rising effects point up, impact effects away from the surface that was hit.

// Groups of marks.
inline constexpr const char *kStoneMarks = "Marks.Stone";
inline constexpr const char *kWoodMarks = "Marks.Wood";
inline constexpr const char *kMetalMarks = "Marks.Metal";
inline constexpr const char *kEarthMarks = "Marks.Earth";
inline constexpr const char *kBloodMarks = "Marks.Blood";   // on the character who was hit
inline constexpr const char *kSplashMarks = "Marks.Splash"; // on the wall behind the character
inline constexpr const char *kBrazierEffect = "Brazier";
inline constexpr const char *kTorchEffect = "Torch";
inline constexpr const char *kStoneImpactEffect = "ImpactStone";
inline constexpr const char *kWoodImpactEffect = "ImpactWood";
inline constexpr const char *kMetalImpactEffect = "ImpactMetal";
inline constexpr const char *kEarthImpactEffect = "ImpactEarth";
inline constexpr const char *kStepEffect = "StepDust";
inline constexpr const char *kFleshImpactEffect = "ImpactFlesh";
inline constexpr const char *kExplosionEffect = "Explosion";     // on the ground, along its normal
inline constexpr const char *kSmallBlast = "Blast.Small";        // grenades: effect, sound and burnt ground
inline constexpr const char *kLargeBlast = "Blast.Large";        // charges and mines
inline constexpr const char *kRicochetEffect = "Ricochet";       // of a bullet that glances off
inline constexpr const char *kTracerEffect = "Tracer";           // moves with a bullet
inline constexpr const char *kBulletTrailEffect = "BulletTrail"; // in the air, seen by a bullet camera
inline constexpr const char *kBloodTrailEffect = "BloodTrail";   // of a bullet that leaves a body
inline constexpr const char *kFuseEffect = "Fuse";               // of a grenade in the air
inline constexpr const char *kGlintEffect = "Glint";             // of a scope
inline constexpr const char *kDriftEffect = "Drift";             // seeds and dust in the evening air
inline constexpr const char *kMuzzleSmokeEffect = "MuzzleSmoke"; // along the barrel

// Text categories, and the keys of texts that code refers to

inline constexpr const char *kMenuTexts = "Menu";
inline constexpr const char *kPlatformTexts = "Platform_Menu";
inline constexpr const char *kObjectiveTexts = "Objectives";
inline constexpr const char *kSpokenTexts = "Cutscene";

// In kPlatformTexts
inline constexpr const char *kLegalText = "Legal.Notice";
inline constexpr const char *kEndText = "End.Notice"; // for a page after the end of the game

// In kMenuTexts
inline constexpr const char *kLeaveQuestion = "Question.Leave";
inline constexpr const char *kRestartQuestion = "Question.Restart";
inline constexpr const char *kRestartPastCheckpointQuestion = "Question.RestartPastCheckpoint";
inline constexpr const char *kCheckpointQuestion = "Question.Checkpoint";
inline constexpr const char *kQuitQuestion = "Question.Quit";
inline constexpr const char *kNewGameQuestion = "Question.NewGame";
inline constexpr const char *kKeepSettingsQuestion = "Question.KeepSettings";
inline constexpr const char *kKeepResolutionQuestion = "Question.KeepResolution";
inline constexpr const char *kResetControlsQuestion = "Question.ResetControls";
inline constexpr const char *kTakeKeyQuestion = "Question.TakeKey";
inline constexpr const char *kLevelFailure = "Notice.LevelFailure";
inline constexpr const char *kBenchmarkResult = "Benchmark.aajnggmhd"; // format string: average and lowest frame rate
}
