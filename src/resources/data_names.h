#pragma once

// The names under which the program looks for things in its data. The program and the data builder both take them from
// here. Most are looked up by their hash: HashName(Names::kTitlePage).

namespace Kovra::Names
{
// Files

inline constexpr char kCommonFile[] = "Misc\\Common.asr";
inline constexpr char kMenuTexturesFile[] = "GUIMenu\\GUIMenuCommon.asr";
inline constexpr char kStartupPagesFile[] = "GUIMenu\\Legal.gui";
inline constexpr char kFrontEndPagesFile[] = "GUIMenu\\Frontend.gui";
inline constexpr char kLevelPagesFile[] = "GUIMenu\\in_game.gui";
inline constexpr char kOptionsPagesFile[] = "GUIMenu\\Options.gui";      // in the front end and in levels
inline constexpr char kGlobalPagesFile[] = "GUIMenu\\global.gui";        // the same
inline constexpr char kLoadingPagesFile[] = "GUIMenu\\loading.gui";      // to the front end, or back to a checkpoint
inline constexpr char kLevelLoadingPagesFile[] = "GUIMenu\\Loadout.gui"; // to a level

/// As "Core.StartGame" takes it.
inline constexpr char kFortLevel[] = "Fort/Fort";

// Pages

inline constexpr char kLogoPage[] = "LogoPage";
inline constexpr char kLegalPage[] = "LegalPage";
inline constexpr char kFrontEndLoadingPage[] = "FrontEndLoadingPage";
inline constexpr char kTitlePage[] = "TitlePage";
inline constexpr char kMainMenuPage[] = "MainMenuPage";
inline constexpr char kMessageBoxPage[] = "MessageBox";
inline constexpr char kLevelLoadingPage[] = "Loadout";
inline constexpr char kLevelChangePage[] = "LevelChange";
inline constexpr char kPausePage[] = "Pause";

// Textures

inline constexpr char kPointerTexture[] = "\\mouse_pointers\\arrow.dds";
inline constexpr char kConsoleTexture[] = "\\console\\consbk.dds";

// Categories of texts, and the keys of those texts that code asks for

inline constexpr char kMenuTexts[] = "Menu";
inline constexpr char kPlatformTexts[] = "Platform_Menu";

inline constexpr char kLegalText[] = "Legal.Notice"; // of kPlatformTexts, all others of kMenuTexts
inline constexpr char kLeaveQuestion[] = "Question.Leave";
inline constexpr char kRestartQuestion[] = "Question.Restart";
inline constexpr char kCheckpointQuestion[] = "Question.Checkpoint";
inline constexpr char kQuitQuestion[] = "Question.Quit";
}
