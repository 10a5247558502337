#include "data/people/clip_sets.h"

#include "animation/animation_template.h"
#include "animation/character/clip_names.h"
#include "animation/character/stance_table.h"
#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "game/moves/move_clips.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

namespace Kovra
{
static std::set<std::string> sNamedClips; // by the tables and sets that have been written

static NameHash Clip(const std::string &name)
{
    sNamedClips.insert(name);
    return HashName(name.c_str());
}

static NameHash Clip(const std::string &figure, const char *name)
{
    return Clip(figure + "_" + name);
}

/// Makes the clips that all ways of standing and walking share.
static PoseClips MakeShared(const std::string &figure, bool isArmed)
{
    PoseClips clips;
    clips.mHitReaction = HashName(figure == kPistolClips ? kSoldierClips : figure.c_str());
    constexpr const char *kTurns[] = {
        "turn_left_45", "turn_right_45", "turn_left_90", "turn_right_90", "turn_left_180", "turn_right_180"};
    for (u32 i = 0; i < kTurnClips; ++i)
    {
        clips.mTurnClips[i] = Clip(figure, kTurns[i]);
    }
    if (isArmed)
    {
        clips.mAimYawClip = Clip(figure, "aim_yaw");
        clips.mAimPitchClip = Clip(figure, "aim_pitch");
    }
    if (figure == kSoldierClips || figure == kPistolClips)
    {
        clips.mIdlePoseClip = Clip(figure, "variations");
        clips.mLeanLeftClip = Clip(figure, "lean_left");
        clips.mLeanRightClip = Clip(figure, "lean_right");
    }
    return clips;
}

static PoseTableEntry *MakeEntry(const PoseClips &shared, NameHash clip)
{
    auto *entry = new PoseTableEntry;
    entry->mClips = shared;
    entry->mClips.mClip = clip;
    return entry;
}

/// One group covers walking forwards, the other backwards. Both include the sides, so that small changes of direction
/// don't turn the legs around.
static PoseTableEntry *MakeDirections(const PoseClips &shared, const std::string &gait)
{
    constexpr const char *kClips[2][5] = {{"270", "315", "0", "45", "90"},
                                          {"90_back", "135", "180", "225", "270_back"}};
    constexpr f32 kReach = 94; // degrees: a little further than the next group begins
    constexpr f32 kArc = 86;
    auto *entry = new PoseTableEntry;
    for (u32 i = 0; i < 2; ++i)
    {
        PoseEntryGroup *group = entry->AddGroup();
        const f32 middle = i == 0 ? 0 : 180.0f;
        group->mStart = (middle - kArc) * kDegree;
        group->mEnd = (middle + kArc) * kDegree;
        group->mShared = shared;
        group->mItemCount = 5;
        for (u32 item = 0; item < 5; ++item)
        {
            const f32 angle = item == 0 ? -kReach : item == 4 ? kReach : 45 * (static_cast<f32>(item) - 2);
            group->mItems[item].mAngle = (middle + angle) * kDegree;
            group->mItems[item].mClips = shared;
            group->mItems[item].mClips.mClip = Clip(gait + kClips[i][item]);
        }
    }
    return entry;
}

/// Clips for characters who have been standing around for a while.
constexpr u32 kPastimes = HashName("soldier.idle");
constexpr u32 kPastimePool = HashName("soldier.pastimes");

static bool HasPastimes(const std::string &figure, PoseAim aim, PoseStance stance)
{
    return figure == kSoldierClips && aim != PoseAim::Aim &&
           (stance == PoseStance::Stand || stance == PoseStance::Patrol);
}

static void WritePastimes(Stream &file)
{
    AnimTemplate standing;
    standing.mId = kPastimes;
    standing.mEntries.GrowAndAppend(
        {.mFlags = AnimTemplateEntry::NamesClip | AnimTemplateEntry::Loops, .mClip = kRestClip});
    standing.mLayers.GrowAndAppend({.mTemplate = kPastimePool});
    AnimTemplate pool;
    pool.mId = kPastimePool;
    pool.mIsPool = true;
    pool.mDelayMin = 5;
    pool.mDelayMax = 14;
    pool.mPickMode = AnimTemplate::PickMode::Shuffled;
    for (const char *clip : {"idle_look", "idle_check", "idle_scarf", "idle_stretch"})
    {
        pool.mEntries.GrowAndAppend({.mFlags = AnimTemplateEntry::NamesClip, .mClip = Clip(kSoldierClips, clip)});
    }
    const AnimTemplate *const templates[] = {&standing, &pool};
    WriteAnimTemplates(file, templates);
}

namespace
{
/// Names of clips. A gait that ends with "_" has a clip for each direction. Null: same as the speed below.
struct StanceRow
{
    PoseStance mStance;
    PoseAim mAim;
    const char *mGaits[kPoseSpeeds];
};
}

static void WriteTable(Stream &file, const char *name, const std::string &figure, bool isArmed,
                       Span<const StanceRow> rows)
{
    const PoseClips shared = MakeShared(figure, isArmed);
    const auto findRow = [&](PoseStance stance, PoseAim aim) -> const StanceRow *
    {
        const StanceRow *best = nullptr;
        for (const StanceRow &row : rows)
        {
            const bool fits = row.mStance == stance && (row.mAim == aim || row.mAim == PoseAim::Ready);
            best = fits && (!best || row.mAim == aim) ? &row : best;
        }
        return best;
    };
    const auto findNearest = [&](PoseStance stance, PoseAim aim)
    {
        if (const StanceRow *row = findRow(stance, aim))
        {
            return row;
        }
        const bool isLow = IsCoverPose(stance) || stance == PoseStance::CrouchHigh;
        const bool isFlat = stance == PoseStance::Incapacitated;
        const StanceRow *row = findRow(isLow    ? PoseStance::Crouch
                                       : isFlat ? PoseStance::Prone
                                                : PoseStance::Stand,
                                       aim);
        return row ? row : findRow(PoseStance::Stand, aim);
    };
    PoseTable table;
    for (u32 i = 0; i < kPoseAims * kPoseStances; ++i)
    {
        const auto aim = static_cast<PoseAim>(i / kPoseStances);
        const auto stance = static_cast<PoseStance>(i % kPoseStances);
        const StanceRow &row = *findNearest(stance, aim);
        const char *gait = row.mGaits[0];
        for (u32 speed = 0; speed < kPoseSpeeds; ++speed)
        {
            gait = row.mGaits[speed] ? row.mGaits[speed] : gait;
            PoseClips clips = shared;
            if (clips.mLeanLeftClip != 0 && aim != PoseAim::Aim)
            {
                clips.mAimYawClip = Clip(figure, "look_yaw");
                clips.mAimPitchClip = Clip(figure, "look_pitch");
            }
            if (row.mStance == PoseStance::Prone)
            {
                // Characters who lie down are always ready to fire.
                clips.mAimYawClip = Clip(figure, "aim_prone_yaw");
                clips.mAimPitchClip = Clip(figure, "aim_prone_pitch");
                clips.mIdlePoseClip = clips.mLeanLeftClip = clips.mLeanRightClip = 0;
            }
            if (IsCoverPose(stance))
            {
                // In cover the back stays against the wall, wherever the character looks.
                clips.mAimYawClip = clips.mAimPitchClip = 0;
                std::fill_n(clips.mTurnClips, kTurnClips, 0);
            }
            clips.mIdleTemplate = speed == 0 && HasPastimes(figure, aim, stance) ? kPastimes : kNoTemplate;
            // Players who are down lie there alike, whatever they hold.
            const std::string clip = (row.mStance == PoseStance::Incapacitated ? kSoldierClips : figure) + "_" + gait;
            table.At(aim, stance, static_cast<PoseSpeed>(speed)) =
                clip.back() == '_' ? MakeDirections(clips, clip) : MakeEntry(clips, Clip(clip));
        }
    }
    WritePoseTable(file, HashName(name), table);
}

void WritePoseTables(Stream &file)
{
    constexpr StanceRow kSoldier[] = {
        {PoseStance::Stand, PoseAim::Ready, {"idle", "walk_", "run_", "sprint_0"}},
        {PoseStance::Stand, PoseAim::Aim, {"idle_aimed", "walk_aimed_", "run_aimed_", "sprint_0"}},
        {PoseStance::Stand, PoseAim::Neutral, {"idle_low", "walk_low_0", "run_", "sprint_0"}},
        {PoseStance::Patrol, PoseAim::Ready, {"idle_low", "walk_low_0", "run_", "sprint_0"}},
        {PoseStance::Crouch, PoseAim::Ready, {"crouch", "crouch_walk_"}},
        {PoseStance::Crouch, PoseAim::Aim, {"crouch_aimed", "crouch_walk_aimed_"}},
        {PoseStance::CrouchHigh, PoseAim::Ready, {"cover_over", "crouch_walk_"}},
        {PoseStance::CrouchHigh, PoseAim::Aim, {"cover_over_aimed", "crouch_walk_aimed_"}},
        {PoseStance::Cover, PoseAim::Ready, {"cover", "cover_sneak_right"}},
        {PoseStance::CoverFaceLeft, PoseAim::Ready, {"cover_left", "cover_sneak_left"}},
        {PoseStance::CoverFaceRight, PoseAim::Ready, {"cover_right", "cover_sneak_right"}},
        {PoseStance::CarryingBody, PoseAim::Ready, {"carry", "carry_walk_"}},
        {PoseStance::Incapacitated, PoseAim::Ready, {"down"}},
        {PoseStance::Prone, PoseAim::Ready, {"prone", "crawl_"}}};
    constexpr StanceRow kUndead[] = {{PoseStance::Stand, PoseAim::Ready, {"idle", "walk", "run"}}};
    constexpr StanceRow kClimber[] = {{PoseStance::Stand, PoseAim::Ready, {"low_idle", "low_walk", "low_run"}}};
    constexpr StanceRow kHeavy[] = {{PoseStance::Stand, PoseAim::Ready, {"idle_armed", "walk_armed"}},
                                    {PoseStance::Stand, PoseAim::Neutral, {"idle", "walk"}}};
    WritePastimes(file);
    WriteTable(file, kSoldierClips, kSoldierClips, true, kSoldier);
    WriteTable(file, kPistolClips, kPistolClips, true, kSoldier);
    WriteTable(file, kUndeadClips, kUndeadClips, false, kUndead);
    WriteTable(file, kClimberPoses, kUndeadClips, false, kClimber);
    WriteTable(file, kHeavyClips, kHeavyClips, true, kHeavy);
}

namespace
{
/// Collects attributes of a blueprint that name clips.
class ClipList
{
public:
    explicit ClipList(const std::string &figure) : mFigure(figure) {}

    void Add(NameHash key, const char *clip)
    {
        mAttributes.push_back(BlueprintAttributeData::Hash(key, Clip(mFigure, clip)));
    }
    void Add(const std::string &key, const char *clip) { Add(HashName(key.c_str()), clip); }

    void Add(const BlueprintAttributeData &attribute) { mAttributes.push_back(attribute); }

    void Refer(NameHash key, NameHash blueprint)
    {
        mAttributes.push_back(BlueprintAttributeData::Hash(key, blueprint));
    }

    Span<const BlueprintAttributeData> Get() const { return mAttributes; }

private:
    std::string mFigure;
    std::vector<BlueprintAttributeData> mAttributes;
};

struct SideRow
{
    const char *mKey;
    const char *mFlinch;
};
constexpr SideRow kSides[] = {
    {".FrontHit", "front"}, {".BackHit", "back"}, {".LeftHit", "left"}, {".RightHit", "right"}};
constexpr const char *kRegions[][2] = {{"Torso", "torso"}, {"Head", "head"}, {"Legs", "legs"}, {"Arms", "arms"}};

/// Death animations by place of the hit. A hit on the left throws the character to the right.
struct DeathRow
{
    const char *mHit;
    std::vector<const char *> mClips;
};
}

static const std::vector<DeathRow> &GetDeaths()
{
    static const std::vector<DeathRow> rows = {
        {"Torso.FrontHit", {"backward", "doubled", "seated", "spun_left", "spun_right", "crumpled_left"}},
        {"Torso.BackHit", {"forward", "pitched", "crumpled_right", "leg_left", "spun_right"}},
        {"Torso.LeftHit", {"toppled_right", "spun_right", "crumpled_right", "doubled"}},
        {"Torso.RightHit", {"toppled_left", "spun_left", "crumpled_left", "seated"}},
        {"Head.FrontHit", {"backward", "crumpled_left", "crumpled_right", "spun_left", "seated"}},
        {"Head.BackHit", {"pitched", "crumpled_left", "crumpled_right", "forward"}},
        {"Head.LeftHit", {"crumpled_right", "toppled_right", "spun_right"}},
        {"Head.RightHit", {"crumpled_left", "toppled_left", "spun_left"}},
        {"Legs.FrontHit", {"leg_left", "leg_right", "seated", "forward", "doubled"}},
        {"Legs.BackHit", {"leg_left", "leg_right", "seated", "forward"}},
        {"Legs.LeftHit", {"leg_right", "toppled_right", "seated"}},
        {"Legs.RightHit", {"leg_left", "toppled_left", "seated"}},
        {"Arms.FrontHit", {"spun_left", "spun_right", "backward", "seated", "forward"}},
        {"Arms.BackHit", {"pitched", "forward", "spun_left", "leg_right"}},
        {"Arms.LeftHit", {"spun_right", "toppled_right", "leg_right"}},
        {"Arms.RightHit", {"spun_left", "toppled_left", "leg_left"}},
        {"Blast.FrontHit", {"thrown", "backward"}},
        {"Blast.BackHit", {"pitched"}},
        {"Blast.LeftHit", {"toppled_right", "spun_right"}},
        {"Blast.RightHit", {"toppled_left", "spun_left"}},
        {"Running", {"tripped_left", "tripped_right", "pitched"}}};
    return rows;
}

static void AddHits(ClipList &moves, ClipList &deaths)
{
    constexpr const char *kHealths[] = {
        ".HealthPercent.20", ".HealthPercent.40", ".HealthPercent.60", ".HealthPercent.80", ".HealthPercent.100"};
    for (const auto &[region, clip] : kRegions)
    {
        for (const SideRow &side : kSides)
        {
            const std::string flinch = std::string("hit_") + clip + "_" + side.mFlinch;
            moves.Add(std::string(region) + side.mKey + ".Anim1", flinch.c_str());
        }
        for (const char *health : kHealths)
        {
            moves.Add(std::string(region) + health, (std::string("hit_") + clip + "_front").c_str());
        }
    }
    for (const DeathRow &row : GetDeaths())
    {
        const std::string key = row.mHit;
        const auto count = static_cast<i32>(row.mClips.size());
        deaths.Add(BlueprintAttributeData::Integer((key + ".NumberOfVersions").c_str(), count));
        for (i32 i = 0; i < count; ++i)
        {
            deaths.Add(key + ".Anim" + std::to_string(i + 1), (std::string("death_") + row.mClips[i]).c_str());
        }
    }
    moves.Add("BodyHit.Anim1", "hit_torso_front");
    // In co-op enemies are hit more often, so their knees give way less.
    moves.Add(BlueprintAttributeData::Integer("Legs.InCompany.NumberOfVersions", 2));
    moves.Add("Legs.InCompany.Anim1", "hit_stumble_left");
    moves.Add("Legs.InCompany.Anim2", "hit_stumble_right");
    moves.Add("Legs.InCompany.Instead01", "hit_legs_front");
    moves.Add("Legs.InCompany.Instead02", "hit_legs_left");
    moves.Add("Legs.InCompany.Instead03", "hit_legs_right");
    deaths.Add(ClipSetKey::kDefault, "death_backward");
    deaths.Add(ClipSetKey::kFall, "death_forward");
}

namespace
{
struct MoveRow
{
    NameHash mKey;
    const char *mClip;
};

// Moves without a clip never start. Some clips have two keys: one from standing still and one from running.
constexpr MoveRow kSoldierMoves[] = {{MoveClip::kStandFromCrouch, "crouch_to_stand"},
                                     {MoveClip::kStandFromCrouchRunning, "crouch_to_stand"},
                                     {MoveClip::kStandFromProne, "prone_to_stand"},
                                     {MoveClip::kStandFromProneRunning, "prone_to_stand"},
                                     {MoveClip::kCrouchFromStand, "stand_to_crouch"},
                                     {MoveClip::kCrouchFromStandRunning, "stand_to_crouch"},
                                     {MoveClip::kCrouchFromProne, "prone_to_crouch"},
                                     {MoveClip::kCrouchFromProneRunning, "prone_to_crouch"},
                                     {MoveClip::kCrouchFromDown, "down_to_crouch"},
                                     {MoveClip::kDownFromCrouch, "crouch_to_down"},
                                     {MoveClip::kDownFromProne, "prone_to_down"},
                                     {MoveClip::kDownFromStand, "stand_to_down"},
                                     {MoveClip::kDown, "down"},
                                     {HashName("ProneFromStand"), "stand_to_prone"},
                                     {HashName("DiveWalking"), "stand_to_prone"},
                                     {HashName("DiveRunning"), "stand_to_prone"},
                                     {HashName("ProneFromCrouch"), "crouch_to_prone"},
                                     {HashName("DiveFromCrouch"), "crouch_to_prone"},
                                     {MoveClip::kVault, "vault"},
                                     {HashName("VaultLow"), "vault_low"},
                                     {HashName("MantleOn"), "mantle"},
                                     {HashName("ClimbLow"), "climb_low"},
                                     {HashName("ClimbHigh"), "climb_high"},
                                     {HashName("CoverRunIn"), "cover_rush_in"},
                                     {HashName("CoverWalkIn"), "cover_in"},
                                     {HashName("CoverCrouchedIn"), "cover_low_in"},
                                     {HashName("CoverBackIn"), "cover_in"},
                                     {HashName("CoverOut"), "cover_out"},
                                     {HashName("CoverEmergeOver"), "cover_emerge_over"},
                                     {HashName("CoverEmergeLeft"), "cover_emerge_left"},
                                     {HashName("CoverEmergeRight"), "cover_emerge_right"},
                                     {HashName("CoverReturnOver"), "cover_return_over"},
                                     {HashName("CoverReturnLeft"), "cover_return_left"},
                                     {HashName("CoverReturnRight"), "cover_return_right"},
                                     {HashName("CoverStopLeft"), "cover_stop_left"},
                                     {HashName("CoverStopRight"), "cover_stop_right"},
                                     {MoveClip::kFalling, "fall"},
                                     {MoveClip::kReviveStart, "revive_start"},
                                     {MoveClip::kRevive, "revive"},
                                     {MoveClip::kReviveEnd, "revive_end"},
                                     {HashName("ProneFromDown"), "crouch_to_prone"},
                                     {HashName("SearchCorpse"), "search"},
                                     {HashName("UseCrate"), "use_crate"},
                                     {HashName("StealthKill"), "kill"},
                                     {MoveClip::kDropBody, "drop"},
                                     {MoveClip::kMount, "mount"},
                                     {MoveClip::kDismount, "dismount"}};
// For bodies that are killed or carried. These clips match those of the soldier who does it.
constexpr MoveRow kBodyMoves[] = {{HashName("StealthKilled"), "killed"},
                                  {MoveClip::kCarried, "carried"},
                                  {MoveClip::kDropped, "dropped"},
                                  {MoveClip::kDroppedToo, "dropped"}};

/// Lists that the game looks up by fixed names. They are the same for everybody.
struct CommonRow
{
    NameHash mSet;
    NameHash mKey; // first part of the key, if it is a list
    const char *mClips[2];
};
constexpr NameHash kReactions = HashName("Anim.");
constexpr CommonRow kBlowSets[] = {{CommonClips::kBlows, CommonClips::kBlowList, {"undead_claw"}},
                                   {CommonClips::kArmedBlows, CommonClips::kBlowList, {"soldier_stroke"}},
                                   {CommonClips::kCloseLeaps, CommonClips::kBlowList, {"undead_lunge"}},
                                   {CommonClips::kMediumLeaps, CommonClips::kBlowList, {"undead_leap"}}};
constexpr CommonRow kReactionSets[] = {{CommonClips::kShotReactions, kReactions, {"undead_alert"}},
                                       {CommonClips::kSuspicions, kReactions, {"undead_look_round", "undead_alert"}},
                                       {CommonClips::kLooksRound, kReactions, {"undead_look_round"}},
                                       {CommonClips::kCalmsDown, kReactions, {"undead_look_round"}},
                                       {HashName("PointForward"), kReactions, {"soldier_point"}}};
}

static void AddMoves(ClipList &moves)
{
    for (u32 side = 0; side < kGrabPoints; ++side)
    {
        moves.Refer(HashName(("GrabPoint0" + std::to_string(side)).c_str()), GetGrabPointName(side));
    }
    for (const MoveRow &row : kSoldierMoves)
    {
        moves.Add(row.mKey, row.mClip);
    }
    for (u32 band = 0; band < 5; ++band)
    {
        moves.Add(MoveClip::kLanding + band, ("land_" + std::to_string(band)).c_str());
        moves.Add(MoveClip::kCrouchedLanding + band, ("land_crouched_" + std::to_string(band)).c_str());
    }
}

static BlueprintAttributeData NumberedHash(NameHash list, const char *number, NameHash value)
{
    return BlueprintAttributeData::Hash(HashNameContinue(list, number), value);
}

/// How AI characters take cover, low and high. "Wait" plays as long as they stay there.
static void AddCoverSets(DataSet &data)
{
    ClipList low(kSoldierClips), high(kSoldierClips);
    for (u32 way = 0; way < 3; ++way)
    {
        for (const NameHash clip : CommonClips::kOutOfLowCover[way])
        {
            low.Add(clip, "cover_in");
        }
        for (const NameHash clip : CommonClips::kOutOfHighCover[way])
        {
            if (clip != 0)
            {
                high.Add(clip, "cover_high_in");
            }
        }
    }
    low.Add("Wait", "cover");
    high.Add("Wait", "cover_high");
    data.AddBlueprint(kClipSetCategory, {CommonClips::kLowCover, 0, low.Get()});
    data.AddBlueprint(kClipSetCategory, {CommonClips::kHighCover, 0, high.Get()});
}

static void AddCommonSets(DataSet &data)
{
    AddCoverSets(data);
    for (const CommonRow &row : kBlowSets)
    {
        const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Integer(CommonClips::kBlowCount, 1),
                                                     NumberedHash(row.mKey, "1", Clip(row.mClips[0]))};
        data.AddBlueprint(kClipSetCategory, {row.mSet, 0, attributes});
    }
    for (const CommonRow &row : kReactionSets)
    {
        std::vector<BlueprintAttributeData> attributes = {NumberedHash(row.mKey, "01", Clip(row.mClips[0]))};
        if (row.mClips[1])
        {
            attributes.push_back(NumberedHash(row.mKey, "02", Clip(row.mClips[1])));
        }
        data.AddBlueprint(kClipSetCategory, {row.mSet, 0, attributes});
    }
    constexpr auto &leaps = CommonClips::kGrenadeLeaps;
    const BlueprintAttributeData dodges[] = {
        NumberedHash(kReactions, "01", Clip("soldier_cover")), // ducks
        BlueprintAttributeData::Hash(leaps[0][0], Clip("soldier_leap_ahead_right")),
        BlueprintAttributeData::Hash(leaps[0][1], Clip("soldier_leap_ahead_left")),
        BlueprintAttributeData::Hash(leaps[1][0], Clip("soldier_leap_behind_right")),
        BlueprintAttributeData::Hash(leaps[1][1], Clip("soldier_leap_behind_left"))};
    data.AddBlueprint(kClipSetCategory, {CommonClips::kGrenadeReactions, 0, dodges});
    const BlueprintAttributeData leap = NumberedHash(CommonClips::kJumpClip, "", Clip("undead_leap"));
    data.AddBlueprint(kClipSetCategory, {CommonClips::kJump, 0, {&leap, 1}});

    // The clip for getting up again depends on how the character fell.
    std::vector<BlueprintAttributeData> rising;
    for (const NameHash list : CommonClips::kRisings)
    {
        rising.push_back(NumberedHash(list, "00", Clip("undead_get_up")));
    }
    data.AddBlueprint(kClipSetCategory, {HashName(kRisingClips), 0, rising});
}

/// Clips for weapons that are handled differently from most.
static void AddSpecialHands(DataSet &data)
{
    ClipList rifle(kSoldierClips);
    rifle.Add(WeaponClipKey::kShot, "fire");
    rifle.Add(WeaponClipKey::kAfterShot, "bolt");
    data.AddBlueprint(kWeaponClipsCategory, {HashName(kRifleClips), HashName(kSoldierClips), rifle.Get()});
    ClipList shells(kSoldierClips);
    shells.Add(WeaponClipKey::kShot, "fire");
    shells.Add(WeaponClipKey::kReloadStart, "reload_start");
    shells.Add(WeaponClipKey::kReload, "reload_round");
    shells.Add(WeaponClipKey::kReloadEnd, "reload_end");
    data.AddBlueprint(kWeaponClipsCategory, {HashName(kShellClips), HashName(kSoldierClips), shells.Get()});
    ClipList pistol(kPistolClips);
    pistol.Refer(WeaponClipKey::kPoseTable, HashName(kPistolClips));
    pistol.Add(WeaponClipKey::kShot, "fire_light");
    pistol.Add(WeaponClipKey::kReload, "reload");
    pistol.Add(WeaponClipKey::kDraw, "draw");
    pistol.Add(WeaponClipKey::kStow, "stow");
    data.AddBlueprint(kWeaponClipsCategory, {HashName(kPistolClips), HashName(kSoldierClips), pistol.Get()});
    ClipList mounted(kSoldierClips); // a mounted gun is never drawn or put away
    mounted.Add(WeaponClipKey::kShot, "fire_light");
    mounted.Add(WeaponClipKey::kReload, "reload");
    data.AddBlueprint(kWeaponClipsCategory, {HashName("soldier.mounted"), 0, mounted.Get()});
}

NameHash GetGrabPointName(u32 side)
{
    return HashName(("GrabBody" + std::to_string(side)).c_str());
}

/// In cover only the trunk reacts to hits, because the legs are folded under the character.
static void AddCoverReactions(DataSet &data)
{
    std::vector<BlueprintAttributeData> reactions;
    for (const auto &[region, clip] : kRegions)
    {
        const std::string name = region;
        reactions.push_back(BlueprintAttributeData::Bool((name + ".PlayTorsoReaction").c_str(), true));
        reactions.push_back(BlueprintAttributeData::Bool((name + ".PlayHeadReaction").c_str(), name == "Head"));
        reactions.push_back(BlueprintAttributeData::Float((name + ".TorsoUseHitDirection").c_str(), 1));
        reactions.push_back(BlueprintAttributeData::Float((name + ".HeadUseHitDirection").c_str(), 1));
        reactions.push_back(BlueprintAttributeData::Float((name + ".WeightModifier").c_str(), 0.6f));
    }
    data.AddBlueprint("HitReaction", {kCoverReactions, 0, reactions});
}

void AddClipSets(DataSet &data)
{
    AddCommonSets(data);
    AddSpecialHands(data);
    for (const char *figure : {kSoldierClips, kUndeadClips, kHeavyClips})
    {
        const NameHash moveSet = HashName((std::string(figure) + ".moves").c_str());
        const NameHash deathSet = HashName((std::string(figure) + ".deaths").c_str());
        ClipList hands(figure);
        ClipList moves(figure);
        ClipList deaths(figure);
        hands.Refer(WeaponClipKey::kActionClips, moveSet);
        hands.Refer(WeaponClipKey::kDeathClips, deathSet);
        AddHits(moves, deaths);
        for (const MoveRow &row : kBodyMoves)
        {
            moves.Refer(row.mKey, Clip("body", row.mClip));
        }
        if (figure == kHeavyClips)
        {
            hands.Add(WeaponClipKey::kShot, "fire");
        }
        if (figure == kSoldierClips)
        {
            hands.Add(WeaponClipKey::kShot, "fire_light");
            hands.Add(WeaponClipKey::kReload, "reload");
            hands.Add("Reload.Prone", "reload_prone");
            hands.Add(WeaponClipKey::kDraw, "draw");
            hands.Add(WeaponClipKey::kStow, "stow");
            hands.Add(WeaponClipKey::kSwitch, "switch");
            AddMoves(moves);
        }
        if (figure == kUndeadClips)
        {
            // The dead climb over walls and drop from ledges like the living.
            moves.Refer(MoveClip::kVault, Clip("soldier", "vault"));
            moves.Refer(MoveClip::kFalling, Clip("soldier", "fall"));
            for (u32 band = 0; band < 5; ++band)
            {
                moves.Refer(MoveClip::kLanding + band, Clip("soldier", ("land_" + std::to_string(band)).c_str()));
            }
        }
        data.AddBlueprint(kWeaponClipsCategory, {HashName(figure), 0, hands.Get()});
        data.AddBlueprint(kClipSetCategory, {moveSet, 0, moves.Get()});
        if (figure == kUndeadClips)
        {
            const NameHash fists = HashName("undead.fists");
            ClipList clenched(figure);
            clenched.Add("LeftHand.Anim1", "fist_left");
            clenched.Add("RightHand.Anim1", "fist_right");
            data.AddBlueprint(kClipSetCategory, {fists, 0, clenched.Get()});
            deaths.Refer(ClipSetKey::kHandsPose, fists);
            ClipList moods(figure);
            moods.Add("Calm.Anim1", "calm");
            moods.Add("Suspicious.Anim1", "suspicious");
            moods.Add("Startled.Anim1", "startled");
            moods.Add("Fighting.Anim1", "fighting");
            data.AddBlueprint(kClipSetCategory, {HashName("undead.moods"), 0, moods.Get()});
        }
        data.AddBlueprint(kClipSetCategory, {deathSet, 0, deaths.Get()});

        std::vector<BlueprintAttributeData> reactions;
        for (const auto &[region, clip] : kRegions)
        {
            for (const std::string part : {"Torso", "Arms", "Legs", "Head"})
            {
                // Hits affect the part that was hit, and the trunk.
                const std::string name = std::string(region) + ".";
                const bool isFelt = part == region || part == "Torso";
                reactions.push_back(BlueprintAttributeData::Bool((name + "Play" + part + "Reaction").c_str(), isFelt));
                reactions.push_back(BlueprintAttributeData::Float((name + part + "UseHitDirection").c_str(), 1));
            }
        }
        data.AddBlueprint("HitReaction", {HashName(figure), 0, reactions});
    }
    AddCoverReactions(data);
}

void CheckClipNames(Stream &file, const std::set<std::string> &clips)
{
    for (const std::string &name : sNamedClips)
    {
        if (!clips.contains(name))
        {
            std::fprintf(
                stderr, "databuild: data/people/clip_sets.cpp names a clip that doesn't exist: %s\n", name.c_str());
            file.Fail("a clip is missing");
        }
    }
}
}
