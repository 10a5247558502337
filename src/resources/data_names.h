#pragma once

// The names under which the program looks for things in its data. The program and the data builder both take them from
// here. Most are looked up by their hash: HashName(Names::kTitlePage).

namespace Kovra::Names
{
// Files

inline constexpr const char *kCommonFile = "Misc\\Common.asr";
/// What all levels need, and goes with them: people, weapons, sounds. Loaded before the level's own file.
inline constexpr const char *kLevelsFile = "Chars\\Common.pc";
inline constexpr const char *kStreamedSoundsFile = "Sounds\\StreamingSounds.ssm";
inline constexpr const char *kMusicFile = "Sounds\\Music.ssm";
inline constexpr const char *kSoundsFile = "Sounds\\GmSnd.asr";
inline constexpr const char *kMenuSoundsFile = "GUIMenu\\GUIAudio.asr";
inline constexpr const char *kMenuTexturesFile = "GUIMenu\\GUIMenuCommon.asr";
inline constexpr const char *kStartupPagesFile = "GUIMenu\\Legal.gui";
inline constexpr const char *kFrontEndPagesFile = "GUIMenu\\Frontend.gui";
inline constexpr const char *kLevelPagesFile = "GUIMenu\\in_game.gui";
inline constexpr const char *kOptionsPagesFile = "GUIMenu\\Options.gui"; // in the front end and in levels
inline constexpr const char *kGlobalPagesFile = "GUIMenu\\global.gui";   // the same
inline constexpr const char *kLoadingPagesFile = "GUIMenu\\loading.gui"; // to the front end, or back to a checkpoint
inline constexpr const char *kLevelLoadingPagesFile = "GUIMenu\\Loadout.gui"; // to a level

/// As "Core.StartGame" takes it. Menus list only missions with "LVL01" to "LVL05" in their name.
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
inline constexpr const char *kLoadoutPage = "Weapons";           // the choice of weapons and things
inline constexpr const char *kMatchLoadoutPage = "MatchWeapons"; // the same while a match runs
inline constexpr const char *kChallengePage = "Challenge";
inline constexpr const char *kLevelChangePage = "LevelChange";
inline constexpr const char *kBenchmarkLoadingPage = "BenchmarkLoadingPage";
/// Lies below the pages that ask for it, and stays while one of them gives way to another.
inline constexpr const char *kBackdropPage = "Backdrop";
inline constexpr const char *kPausePage = "Pause";
inline constexpr const char *kOptionsPage = "Options";
inline constexpr const char *kDifficultyPage = "Difficulty";
inline constexpr const char *kDifficultyMixPage = "DifficultyMix";
inline constexpr const char *kCampaignPage = "Campaign";
inline constexpr const char *kMissionsPage = "Missions";
inline constexpr const char *kStartDifficultyPage = "StartDifficulty"; // a game begins with it
inline constexpr const char *kStartMixPage = "StartMix";               // the same
inline constexpr const char *kCoopMenuPage = "Together";               // games with friends
inline constexpr const char *kMatchMenuPage = "Versus";                // games against others
inline constexpr const char *kBrowserPage = "Browser";
inline constexpr const char *kBrowserFilterPage = "BrowserFilter";
inline constexpr const char *kCoopSettingsPage = "HostMission"; // a game with friends is set up
inline constexpr const char *kMatchSettingsPage = "HostMatch";  // a game against others
inline constexpr const char *kMatchRulesPage = "MatchRules";
inline constexpr const char *kLobbyPage = "Lobby";         // in one team
inline constexpr const char *kTeamLobbyPage = "TeamLobby"; // in two
inline constexpr const char *kInvitePage = "Invite";
inline constexpr const char *kPressKeyPage = "PressKey";
inline constexpr const char *kPressButtonPage = "PressButton"; // of the pad
inline constexpr const char *kHUDPage = "HUD";
inline constexpr const char *kMapPage = "Map";
inline constexpr const char *kScopePage = "Scope";
inline constexpr const char *kBinocularsPage = "Binoculars";
inline constexpr const char *kGameOverPage = "GameOver";
inline constexpr const char *kMissionCompletePage = "MissionComplete";

/// Blueprint of what a player takes into a level (game/characters/loadout.h).
inline constexpr const char *kPlayerLoadout = "Player";

// Textures

inline constexpr const char *kPointerTexture = "\\mouse_pointers\\arrow.dds";
inline constexpr const char *kConsoleTexture = "\\console\\consbk.dds";

// Sets of effect layers over the picture

inline constexpr const char *kWorldPicture = "Picture.World";         // from the beginning of a level
inline constexpr const char *kLowHealthPicture = "Picture.LowHealth"; // as strong as the player is weak

inline constexpr const char *kWhistleSound = "Speech.Whistle"; // before each spoken line

// Particle effects. Those that rise look up, those of an impact away from what was hit.

// Groups of marks.
inline constexpr const char *kStoneMarks = "Marks.Stone";
inline constexpr const char *kWoodMarks = "Marks.Wood";
inline constexpr const char *kMetalMarks = "Marks.Metal";
inline constexpr const char *kEarthMarks = "Marks.Earth";
inline constexpr const char *kBloodMarks = "Marks.Blood";   // on who was hit
inline constexpr const char *kSplashMarks = "Marks.Splash"; // on the wall behind him
inline constexpr const char *kBrazierEffect = "Brazier";
inline constexpr const char *kTorchEffect = "Torch";
inline constexpr const char *kStoneImpactEffect = "ImpactStone";
inline constexpr const char *kWoodImpactEffect = "ImpactWood";
inline constexpr const char *kMetalImpactEffect = "ImpactMetal";
inline constexpr const char *kEarthImpactEffect = "ImpactEarth";
inline constexpr const char *kStepEffect = "StepDust";
inline constexpr const char *kFleshImpactEffect = "ImpactFlesh";
inline constexpr const char *kExplosionEffect = "Explosion";     // on the ground: along the ground's normal
inline constexpr const char *kSmallBlast = "Blast.Small";        // grenades: effect, sound and burnt ground
inline constexpr const char *kLargeBlast = "Blast.Large";        // charges and mines
inline constexpr const char *kRicochetEffect = "Ricochet";       // of what glances off
inline constexpr const char *kTracerEffect = "Tracer";           // moves with a bullet
inline constexpr const char *kBulletTrailEffect = "BulletTrail"; // in the air, as a bullet camera sees it
inline constexpr const char *kBloodTrailEffect = "BloodTrail";   // of a bullet that comes out of a body
inline constexpr const char *kFuseEffect = "Fuse";               // of a grenade in the air
inline constexpr const char *kGlintEffect = "Glint";             // of a scope
inline constexpr const char *kDriftEffect = "Drift";             // seeds and dust in the evening air
inline constexpr const char *kMuzzleSmokeEffect = "MuzzleSmoke"; // along the barrel

// Categories of texts, and the keys of those texts that code asks for

inline constexpr const char *kMenuTexts = "Menu";
inline constexpr const char *kPlatformTexts = "Platform_Menu";
inline constexpr const char *kObjectiveTexts = "Objectives";
inline constexpr const char *kSpokenTexts = "Cutscene";

inline constexpr const char *kLegalText = "Legal.Notice"; // of kPlatformTexts, all others of kMenuTexts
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
inline constexpr const char *kBenchmarkResult = "Benchmark.aajnggmhd"; // a format: average and lowest frame rate
}
