#pragma once

// The levels that the menus offer. Data files list them in "dlcl" chunks, and each level's blueprint describes it:
//
//     Mission        text    name of its files. One with "LVL03" in it is the third of its list
//     Environment    text    their folder below "envs\"
//     gamemode       hash    GetGameModeName
//     previewimage, loadingimage    text    pictures
//     description, briefing    hash    keys of texts
//     dialogue       hash    event of the briefing as it is spoken
//     challenge      hash    key of a text: what of it can be played alone; without one, nothing
//     tutorial       bool    teaches the game: players always see where to go
//
// Levels that aren't listed can still be played by their path.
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
    NameHash mId = 0;           // also the text key of its displayed name
    NameHash mTextCategory = 0; // category of that text; 0: any
    NameHash mCategory = 0;     // category of the blueprint
    NameHash mName = 0;
};

/// Returns the levels in the order of their files. Valid until other files are loaded.
Span<const LevelEntry> GetLevelEntries();
/// Returns the default level, which isn't in the list. Returns null if there is none.
const LevelEntry *GetDefaultLevelEntry();

/// Adds a level, unless there is one with the same id. Returns false if out of memory.
bool AddLevelEntry(const LevelEntry &level, bool isDefault = false);

/// Whether the level's blueprint is loaded.
bool IsLevelAvailable(const LevelEntry &level);

// If the blueprint or attribute is missing, these return "", 0, null and CoopCampaign. Texts are owned by the
// blueprint.
const char *GetLevelName(const LevelEntry &level);
const char *GetLevelFolder(const LevelEntry &level);
NameHash GetLevelEntryNameHash(const LevelEntry &level);
NameHash GetLevelEntryFolderHash(const LevelEntry &level);
GameMode GetLevelKind(const LevelEntry &level);
/// Returns the image as a texture name, or null if there is none.
const char *GetLevelImagePath(const LevelEntry &level, bool isForLoading);
const char16_t *GetLevelDisplayName(const LevelEntry &level);
const char16_t *GetLevelDescription(const LevelEntry &level);
/// Returns the briefing for players about to start the level.
const char16_t *GetLevelBriefing(const LevelEntry &level);
NameHash GetLevelBriefingDialogue(const LevelEntry &level);
bool IsLevelTutorial(const LevelEntry &level);
/// Returns the text that describes the level's challenge, or null if it has none.
const char16_t *GetLevelChallenge(const LevelEntry &level);
/// Returns the key of the challenge's briefing, both text and dialogue. 0 if there is no challenge.
NameHash GetLevelChallengeBriefing(const LevelEntry &level);

/// The lists in the single-player and co-op menus.
enum class LevelList : u8
{
    Solo,
    Campaign,
};
inline constexpr u32 kLevelsInList = 5;

/// Builds both lists. Call again whenever levels were added.
void BuildLevelLists();
/// Returns null if there is no level at this place.
const LevelEntry *GetListedLevel(u32 place, LevelList list);
/// Returns 0 if there is no level at this place.
NameHash GetLevelNameHash(u32 place, LevelList list);
/// Returns -1 if the level isn't in the list.
i32 FindLevelIndex(NameHash levelName, LevelList list);
/// Returns the place of the next level after `place`, as numbers may be left out. kLevelsInList if there is none.
u32 FindNextLevelIndex(i32 place, LevelList list);

/// Finds a single-player level. Returns null if there is none of that name.
const LevelEntry *FindLevelEntry(NameHash levelName);

/// Returns the levels for matches by index, in the order of their files, or null if there are no more. Their "gamemode"
/// is any match mode, and stands for all of them.
const LevelEntry *GetMatchLevel(u32 index);
/// Returns null if there is none of that name.
const LevelEntry *FindMatchLevel(NameHash levelName);

/// Writes "envs\<folder>\<name>.pc" for a single-player or match level. Returns false if there is no such level, or if
/// the path doesn't fit.
[[nodiscard]] bool GetLevelPath(NameHash levelName, char *path, u32 size, NameHash *outFolder = nullptr);
bool LevelFileExists(const LevelEntry &level);

/// Start-up step, before files are loaded. Also starts header_levels.h, file_info.h and stop_points.h.
void StartLevelCatalogue();
/// Shut-down step, called automatically.
void ClearLevelCatalogue();

/// Returns false if the record is damaged.
bool ReadLevelEntryChunk(const ChunkHeader &header, Stream &stream);
void WriteLevelEntryChunk(Stream &stream, const LevelEntry &level, bool isDefault = false);
}
