#pragma once

// The levels that the menus offer. Data files name them in "dlcl" chunks; what a level is stands in its blueprint:
//
//     Mission        text    name of its files. One with "LVL03" in it is the third of its list
//     Environment    text    their folder below "envs\"
//     gamemode       hash    GetGameModeName
//     previewimage, loadingimage    text    pictures
//     description, briefing    hash    keys of texts
//     dialogue       hash    event of the briefing as it is spoken
//     challenge      hash    key of a text: what of it can be played alone; without one, nothing
//
// Levels of content packs may have a header instead (header_levels.h). Levels that aren't listed can still be played by
// their path.
//
//     StartLevelCatalogue(); // start-up
//     BuildLevelLists();     // when the common files are loaded
//
// Main thread.

#include "resources/levels/game_modes.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

struct LevelEntry
{
    NameHash mId = 0;           // also the key of its name for players
    NameHash mTextCategory = 0; // of that text; 0: any
    NameHash mCategory = 0;     // of the blueprint
    NameHash mName = 0;
};

/// In the order of their files. Valid until other files are loaded.
Span<const LevelEntry> GetLevelEntries();
/// One that isn't offered itself. Null when there is none.
const LevelEntry *GetDefaultLevelEntry();

/// Unless one with its id is there. False without memory.
bool AddLevelEntry(const LevelEntry &level, bool isDefault = false);

/// Whether its blueprint is loaded.
bool IsLevelAvailable(const LevelEntry &level);

// Without a blueprint or attribute these are "", 0, null and CoopCampaign. Texts belong to the blueprint.
const char *GetLevelName(const LevelEntry &level);
const char *GetLevelFolder(const LevelEntry &level);
NameHash GetLevelEntryNameHash(const LevelEntry &level);
NameHash GetLevelEntryFolderHash(const LevelEntry &level);
GameMode GetLevelKind(const LevelEntry &level);
/// As textures are named. Null when there is none.
const char *GetLevelImagePath(const LevelEntry &level, bool isForLoading);
const char16_t *GetLevelDisplayName(const LevelEntry &level);
const char16_t *GetLevelDescription(const LevelEntry &level);
/// For who is about to play it.
const char16_t *GetLevelBriefing(const LevelEntry &level);
NameHash GetLevelBriefingDialogue(const LevelEntry &level);
/// What of it is a challenge. Null when there is none.
const char16_t *GetLevelChallenge(const LevelEntry &level);
/// Names both the text and the dialogue. 0 when there is no challenge.
NameHash GetLevelChallengeBriefing(const LevelEntry &level);

/// Of the menus for one player and for several.
enum class LevelList : u8
{
    Solo,
    Campaign,
};
inline constexpr u32 kLevelsInList = 5;

/// Finds the levels of the two lists. Again whenever levels were added.
void BuildLevelLists();
/// Null for a place without a level.
const LevelEntry *GetListedLevel(u32 place, LevelList list);
/// 0 for a place without a level.
NameHash GetLevelNameHash(u32 place, LevelList list);
/// -1 when it isn't in the list.
i32 FindLevelIndex(NameHash levelName, LevelList list);

/// Only levels that are played alone. Null when there is none of that name.
const LevelEntry *FindLevelEntry(NameHash levelName);

/// The levels in which players fight each other, in the order of their files; null behind the last. Their "gamemode" is
/// one of those modes, and stands for all of them.
const LevelEntry *GetMatchLevel(u32 index);
/// Null when there is none of that name.
const LevelEntry *FindMatchLevel(NameHash levelName);

/// "envs\<folder>\<name>.pc" for those that are found by their name. False also when it doesn't fit.
[[nodiscard]] bool GetLevelPath(NameHash levelName, char *path, u32 size, NameHash *outFolder = nullptr);
bool LevelFileExists(const LevelEntry &level);

/// Start-up, before files are loaded. Also for what stands in header_levels.h, file_info.h and stop_points.h.
void StartLevelCatalogue();
/// A step of shut-down; it is called by itself.
void ClearLevelCatalogue();

/// A damaged record is refused.
bool ReadLevelEntryChunk(const ChunkHeader &header, Stream &stream);
void WriteLevelEntryChunk(Stream &stream, const LevelEntry &level, bool isDefault = false);
}
