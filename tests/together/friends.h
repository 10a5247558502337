#pragma once

// Friends in the fort, for tests of what they do together and what each of them sees.
//
//     TEST_F(Together, GuestsShootTheDead)
//     {
//         Begin(2);
//         Put(1, kYard, kNorth);
//         Click(1);
//         ExpectSameWorld("after the shot");
//         ExpectSilence();
//     }

#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/players.h"
#include "tests/program/fort_people.h"
#include "tests/together/party.h"

namespace Kovra
{
inline constexpr Vector3 kNorth = {0, 0, 1}, kSouth = {0, 0, -1}, kEast = {1, 0, 0};
inline constexpr Vector3 kYard = {0, 0, -9};

/// A character's state as one machine knows it.
struct Sight
{
    bool mIsThere = false;
    Vector3 mPlace;
    f32 mHealth = 0;
    Posture mPosture = Posture::None;
    i32 mMove = 0;
    EntityId mTurret = kNoEntity;
};

/// The delay and loss between friends in the same country, over Wi-Fi.
inline constexpr WireOptions kUsualLine = {.mDelay = 0.05f, .mLoss = 0.02f};

/// Blocks all traffic for this time.
void CutLine(Party &party, f32 seconds);

/// The fort without its undead, played by friends.
class Together : public testing::Test
{
protected:
    void Begin(
        u32 count, const WireOptions &wire = kUsualLine, void (*rules)() = [] {});

    Program &Get(u32 index) { return (*mParty)[index]; }
    Program &Host() { return Get(0); }
    Program &Guest() { return Get(1); }

    Sight See(u32 viewer, u32 whom);
    /// Checks that all machines see him where his own machine has him.
    void ExpectSameSight(u32 whom, const char *when, f32 tolerance = 0.1f);
    /// Checks that characters, objects, doors, pickups, objectives and the clock are the same on all machines.
    void ExpectSameWorld(const char *when);
    /// Returns the differences for each guest, one line for each thing.
    std::vector<std::string> FindDifferences(bool isFight);
    /// Call it once a frame in a fight, when guests are a moment behind: differences that last two seconds are faults.
    /// Pieces that have just come to rest are sent once a second.
    void WatchDifferences(f32 time);
    /// Returns the output of each program that is no longer in the level, or an empty string if all are.
    std::string FindWhoIsGone();
    /// Checks that nobody was refused anything, and that no other errors were printed.
    void ExpectSilence();

    /// The host places him, and he turns in the direction.
    void Put(u32 whom, const Vector3 &place, const Vector3 &direction);
    /// Turns a player in the direction. Returns true if the viewer sees him take steps: his feet would slide otherwise.
    bool IsSeenToStep(u32 viewer, u32 whom, const Vector3 &direction);
    void Hold(u32 who, u32 key, f32 seconds);
    /// Clicks the mouse. 0: shoots.
    void Click(u32 who, u32 button = 0, f32 seconds = 0.05f);
    /// Takes a picture of each player's screen: build/pictures/together_NAME_0.png for the host, 1 for the first guest.
    /// Only if PICTURES is set, because it is slow.
    void TakePictures(const char *name);

    std::unique_ptr<Party> mParty;
    std::vector<EntityId> mCharacters;

private:
    std::vector<std::string> mDifferences; // by guest, a second ago
    f32 mComparedTime = 0;
};
}
