#pragma once

// Every message and its payload: the one place to look up a number. The comment after an id names the payload's
// structure or describes its format; ids without a comment have no payload. Handlers read it with GetPayload<T>(),
// which returns null if the payload is too short.
//
// Payloads are stored in level data and sent over the network, so numbers and layouts can't change. Messages named by
// number are only known from data. A new message gets the next number after the highest.

#include "core/maths/quaternion.h"

namespace Kovra
{
enum class MessageId : u16
{
    None = 0,

    // Any entity
    Destroy = 2, // a trap adds a FlagPayload: it exploded
    Activate = 3,
    Deactivate = 4,
    Trigger = 5, // to volume trigger clients: WordPayload: entity inside
    Untrigger = 10,
    Lock = 11,
    Unlock = 12,
    Reset = 14,
    Hide = 27,
    Unhide = 28,
    Freeze = 141,
    Unfreeze = 142,
    PropertyRequest = 150, // optional reply object, as a stream

    // Logic entities
    EnableOutput = 6,  // WordPayload: index
    DisableOutput = 7, // WordPayload: index
    FireOutput = 114,  // WordPayload: index
    SwitchOn = 15,
    SwitchOff = 16,
    TriggerInput = 17,    // WordPayload: key
    TriggerOutput = 18,   // WordPayload: key
    SetInputOn = 20,      // WordPayload: key
    SetInputOff = 21,     // WordPayload: key
    EnableEvent = 22,     // WordPayload; cutscenes: track from 1
    DisableEvent = 23,    // WordPayload; cutscenes: track from 1
    EnableKey = 24,       // WordPayload: key of a timeline
    DisableKey = 25,      // WordPayload: key of a timeline
    SetElapsedTime = 43,  // FloatPayload: seconds
    SetPeriod = 44,       // FloatPayload: seconds
    MoveTimelineKey = 45, // KeyTimePayload
    PauseTimer = 46,
    UnpauseTimer = 47,
    SetCount = 48,           // CountPayload
    EnableThreshold = 49,    // WordPayload: key
    DisableThreshold = 50,   // WordPayload: key
    SetThreshold = 51,       // KeyValuePayload
    AddToCount = 86,         // CountPayload
    AddToRemaining = 87,     // FloatPayload: seconds
    SetConsoleVariable = 88, // ConsoleValuePayload
    AddToPeriod = 113,       // FloatPayload: seconds
    MoveTimeline = 132,      // FloatPayload: seconds
    MoveTimelineKeyBy = 133, // KeyTimePayload
    FireKeyedLinks = 130,    // WordPayload: key
    PauseFlowGraph = 131,

    // Proxies
    ProxyActivate = 52,
    ProxyDeactivate = 53,
    ProxyAddTarget = 54,        // WordPayload: entity
    ProxyRemoveTarget = 55,     // WordPayload: entity
    ProxySetTarget = 56,        // WordPayload: entity
    TemplateAddTarget = 143,    // ProxyTargetPayload
    TemplateRemoveTarget = 144, // ProxyTargetPayload
    TemplateSetTarget = 145,    // ProxyTargetPayload

    // Places
    TeleportEntity = 83,      // WordPayload: entity
    TeleportPlayers = 186,    // TeleportPayload
    LookerCountChanged = 174, // LookerCountPayload
    FollowEntity = 149,       // WordPayload: entity that a marker follows
    ActionKeyPressed = 215,   // WordPayload: hash of the action

    // Spawners
    RequestSpawn = 121, // SpawnRequestPayload
    DestroySpawned = 129,
    SetMaxInPlay = 135,  // RelativeValuePayload
    SetMaxToSpawn = 136, // RelativeValuePayload
    ResetSpawnCount = 137,
    KillSpawned = 32827,
    MakeDead = 32828,

    // Objectives
    ReadyObjective = 95,
    CompleteObjective = 96,
    FailObjective = 97,
    SkipObjective = 98,
    IncrementObjective = 138,
    BeginObjectiveTimer = 139,
    AddToObjectiveTime = 146,  // FloatPayload: seconds
    SetObjectiveRate = 147,    // FloatPayload
    AddToObjectiveLimit = 148, // FloatPayload: seconds

    // Lifts
    StartLift = 68,
    StopLift = 69,
    ReverseLift = 70,
    SetLiftOptions = 71,   // WordPayload: bits
    SetLiftNodeFlags = 72, // WordPayload: bits
    SendLiftToNode = 82,   // LiftNodePayload

    // Objects and their content
    PlayObjectAnimation = 8, // ObjectAnimationPayload
    SmashGlass = 9,
    SetAnimationClock = 26, // AnimationClockPayload
    CollisionsOn = 29,
    CollisionsOff = 30,
    SetDamageable = 38,    // FlagPayload
    ForwardToClients = 94, // ModelEffectPayload: particles on the object
    RestoreHealth = 104,
    ReplaceFirstPart = 106, // WordPayload: hash of a state
    ReplacePart = 110,      // PartPayload
    BlastRequest = 116,     // BlastPayload
    Impact = 117,           // ImpactPayload of game/objects/blasts.h
    ReplaceParts = 120,     // PartsPayload
    HideByOwner = 166,      // FlagPayload
    AttachToEntity = 180,   // AttachPayload
    LinkToEntity = 181,     // AttachPayload: the bodies are linked too
    AttachAtPoint = 182,    // AttachAtPointPayload
    AttachAtLocator = 183,  // AttachAtLocatorPayload
    Detach = 184,
    SetTransform = 185,   // TransformPayload
    SetMemberValue = 196, // MemberValuePayload
    OneMemberMoved = 197, // codes of states, one transform
    MembersMoved = 198,   // codes of states, up to 5 transforms
    SetMemberParts = 199, // MemberPartsPayload
    ContainerOn = 200,
    ContainerOff = 201,
    VolumePulse = 202,         // 24 bytes, to the game system
    AttachAtPointOfPart = 208, // AttachAtPointPayload and a word
    MemberLostBody = 212,      // WordPayload: path
    AttachEffect = 214,        // BoneEffectPayload
    SetModelPart = 216,        // ModelPartPayload

    // Animation sets of a model
    LoadAnimationSet = 123,       // AnimationSetPayload
    RemoveAnimationEntry = 124,   // WordPayload: entry
    FinishAnimationEntry = 125,   // WordPayload: entry
    StopAnimationEntry = 126,     // WordPayload: entry
    StartAnimationEntry = 127,    // WordPayload: entry
    SetAnimationEntryValue = 128, // EntityValuePayload: entry, value
    RestartAnimationSet = 151,    // WordPayload: hash of the set

    // AI: from level data and behaviour trees to an agent
    PauseAi = 42,              // 8 bytes; the fifth: whether to pause
    GoToGuidanceNode = 58,     // WordPayload: node
    AiMoveEnded = 61,          // 40 bytes, the animation record
    SkipGuidanceNodes = 66,    // SkipNodesPayload
    SetStateMachineNode = 67,  // StateMachinePayload
    FollowGuidanceSpline = 99, // WordPayload: spline
    LeaveGuidanceNode = 100,
    FinishGuidance = 101,       // FlagPayload: keep moving
    SetLinkWeights = 102,       // a count, then so many LinkWeight
    StartTimedMode = 103,       // WordPayload: mode
    EnterGuidanceNode = 105,    // GuidanceNodePayload
    ReplaceBehaviourTree = 122, // KeyValuePayload: how, tree
    OfferAttractor = 194,       // WordPayload: attractor
    ReleaseFromAttractor = 195, // WordPayload: attractor

    // Moves of characters and other driven objects
    RequestMove = 187,       // MoveRequestPayload, then the move's own parameters
    EndMove = 188,           // MoveRequestPayload
    MoveFinished = 189,      // MoveRequestPayload
    MoveSequenceEnded = 190, // MoveSequencePayload

    // Cutscenes and films
    StartCutsceneAt = 19,   // FloatPayload: seconds
    SetCutsceneCamera = 84, // WordPayload: hash
    PlayFilm = 111,
    StopFilm = 112,
    ResendCutscene = 161,
    PlayCutsceneFromStart = 162, // CutscenePayload
    PlayCutscene = 163,          // CutscenePayload
    CutsceneIgnored = 164,
    SetCutsceneTracks = 165, // WordPayload: mask
    SkipCutscenes = 178,
    FilmEnded = 209,
    PlayFullScreenFilm = 213, // FilmPayload

    // Sound
    PlayLine = 74,         // KeyValuePayload: hash of the line, unused
    PlayLineOfSender = 75, // KeyValuePayload: hash of the line, unused
    CancelSubtitle = 80,
    QueueMixerPreset = 90,   // MixerPresetPayload
    UnqueueMixerPreset = 91, // MixerPresetPayload
    SetReverb = 92,
    QueueMusicCue = 107,        // MusicCuePayload
    EnableLine = 108,           // KeyValuePayload: hash of the line or 0 for all, enabled
    StopDialogue = 109,         // FlagPayload
    PlayLineOfController = 115, // WordPayload: line
    SetMusicState = 134,        // WordPayload
    DialogueResult = 176,       // DialogueResultPayload
    PlayDialogueEvent = 179,    // DialogueEventPayload
    PlaySoundEvent = 192,       // WordPayload: hash
    SetSoundZone = 193,         // SoundZonePayload
    StartLine = 203,            // StartLinePayload
    StopLine = 204,             // KeyValuePayload: line, 0
    StartGameLine = 210,        // StartGameLinePayload
    StopGameLine = 211,         // WordPayload: line

    // Lights, textures, camera
    BlendLight = 85,           // BlendLightPayload
    StartCameraShake = 118,    // EntityValuePayload: hash of the shake, entity
    StopCameraShake = 119,     // EntityValuePayload: source
    SetTextureAnimation = 177, // TextureAnimationPayload
    SetLevelRecords = 191,     // LevelRecordsPayload, then the ids
    SetLevelRecordWords = 207, // LevelRecordWordsPayload, then the words

    // Program
    RunEffectSet = 33,           // becomes RunMenuAction when it is read from level data
    RunMenuAction = 39,          // EffectSetPayload: starts a set of screen effects
    RaiseAchievementEvent = 140, // KeyValuePayload: hash of the event, value

    // Client halves and the network
    ClassState = 153,      // the class's state record
    CreateClient = 154,    // what the class makes its client half from
    Bundle = 155,          // packed messages
    ReplicatedState = 156, // changed fields
    RequestState = 157,
    AssignMachineId = 158,    // WordPayload: id
    PlayerReady = 159,        // WordPayload: player
    PlayerDisconnected = 160, // PlayerReasonPayload
    FallenPoses = 205,        // bit stream: poses of the dead
    EffectEvent = 206,        // bit stream

    // The game's rules
    RequestCheckpoint = 32769,
    RequestPause = 32772,
    RequestResume = 32773,
    EndGame = 32774, // EndGamePayload
    RestartFromCheckpoint = 32817,
    ResendAppearances = 32820, // WordPayload
    PlayerCharacterReady = 32832,
    LevelLoaded = 32840,
    RequestRespawn = 32841, // two bytes: 1, option
    WarmupEnds = 32873,     // FloatPayload: game clock
    AskRestart = 32874,     // FlagPayload: which question
    AnswerRestart = 32875,  // two bytes: question, 1 for yes
    PauseRequestOn = 32876,
    PauseRequestOff = 32877,
    EndLevel = 32878,
    RequestTeam = 32879, // FlagPayload: team; 128 and above: the next one
    KeepAlive = 32911,
    KeepAliveAnswer = 32912,
    LeaveIdlePlayer = 32922,
    LowerKillFactor = 32923,
    ResetKillFactor = 32924,

    // Squads and targets
    JoinSquad = 32776,       // JoinSquadPayload
    AddTarget = 32777,       // TargetPayload
    RemoveTarget = 32778,    // RemoveTargetPayload
    SetTargetFilter = 32779, // TargetFilterPayload
    SetStance = 32780,       // StancePayload
    SetSquadValue = 32794,   // KeyValuePayload: index from 0 to 4, value
    ManTurret = 32784,       // WordPayload: turret
    LeaveTurret = 32785,     // FlagPayload
    ReleaseTurretOperator = 32786,
    SetShootAt = 32799, // EntityFlagPayload: entity, the first target
    FireNow = 32800,

    // Characters
    SetActionsDisabled = 32807, // ActionSetPayload
    SetActionsEnabled = 32808,  // ActionSetPayload
    LookAtEntity = 32809,       // EntityConePayload
    AdvanceDowned = 32821,
    SetInvulnerable = 32823,   // two bytes: value, mode
    PlayerState = 32830,       // 88 bytes
    PackedPlayerState = 32831, // bit stream
    SurvivedHit = 32833,       // FlagPayload
    StartReviving = 32834,     // WordPayload: entity to revive
    StopReviving = 32835,
    AppearanceAndLoadout = 32887, // record of the character
    TakePickup = 32888,           // WordPayload: pickup, and a byte
    DeathNotice = 32910,
    PickUpBody = 32908, // 60 bytes, those of a move request
    PickupTaken = 32920,

    // Vehicles
    StartDriving = 32791,
    BrakeVehicle = 32792,   // FlagPayload
    EjectOccupants = 32793, // WordPayload: seats, bit 0 for all
    OpenHatch = 32801,
    CloseHatch = 32802,
    DriveToNode = 32803,     // WordPayload: node
    SetVehicleSpeed = 32806, // VehicleSpeedPayload
    ForceNextSpline = 32814, // WordPayload: spline
    EjectWhenDriverDies = 32815,
    KeepWhenDriverDies = 32816,
    LeaveVehicle = 32890,        // WordPayload
    PlayDoorClip = 32891,        // EntityFlagPayload: clip, side
    LeaveTruckRear = 32892,      // six words
    LeaveTruckRearNext = 32893,  // three words
    CommanderAnimations = 32894, // four words
    VehicleStopped = 32895,
    VehiclePartDestroyed = 32897, // part, instigator, second id
    VehicleDestroyed = 32898,     // VehicleDestroyedPayload
    VehicleAtNode = 32899,
    OccupantVehicleDestroyed = 32900,

    // Items and weapons
    LaunchProjectile = 32842,    // LaunchProjectilePayload
    ReleaseProjectile = 32843,   // ReleaseProjectilePayload
    ItemSelection = 32846,       // ItemPayload
    ItemStep = 32847,            // ItemPayload
    RequestWeaponAction = 32848, // ItemPayload
    RequestItemUse = 32849,      // ItemPayload
    AmmoState = 32850,           // ItemPayload: rounds in the last word
    ConsumableUsed = 32851,      // ConsumablePayload
    SelectItem = 32857,          // ItemPayload: the last word is 0 to request it, 1 when it is done
    ChangeItem = 32858,          // ItemPayload: the last word is the change in number
    ItemCount = 32861,           // ItemPayload
    ItemCleared = 32862,         // ItemPayload without the last word
    PlaceItem = 32885,           // 32 or 60 bytes
    ScopeGlint = 32880,

    // Hits. The second of a pair is packed, for multiplayer games.
    Damage = 32863, // 108 bytes, the damage event
    PackedDamage = 32864,
    DamageTaken = 32865, // 120 bytes, the damage record
    PackedDamageTaken = 32866,
    HitRecord = 32867, // 80 bytes
    PackedHitRecord = 32868,
    Explosion = 32869, // 72 bytes
    PackedExplosion = 32870,
    ShotTrail = 32871, // 272 bytes
    PackedShotTrail = 32872,
    NearMiss = 32882, // 32 bytes
    PackedEntityHit = 32883,
    EntityHit = 32884,         // 76 bytes
    KillReport = 32901,        // 40 bytes
    BulletCamRecord = 32906,   // bit stream
    BulletCamTimeLeft = 32909, // FloatPayload: seconds

    // Game objects
    TagObject = 32805,
    SetLinkedEntity = 32818, // WordPayload: entity
    SetStatusEffect = 32822, // EntityFlagPayload: key of the effect
    Tag = 32886,             // TagPayload
    SearchBegins = 32903,    // WordPayload: player
    SearchEnds = 32904,
    SenseRecord = 32905,
    ObjectTeleported = 32907, // TransformPayload; for characters PlacingPayload

    // Players and their display
    ForwardToCharacter = 32781, // 16 bytes
    ShowPrompt = 32797,         // PromptPayload
    HidePrompt = 32798,         // WordPayload: slot
    WaveStarts = 32812,         // wave record
    WaveEnds = 32813,
    ForwardToPlayerCharacter = 32819,
    HudEventFirst = 32917,  // HUD event
    HudEventSecond = 32918, // HUD event
    PlayerStanding = 32925, // PlayerStandingPayload of game/characters/player_info.h
    MatchKill = 32926,      // MatchKillPayload of game/characters/match_score.h
    ZoneOwner = 32927,      // FlagPayload: team
    PlayerResults = 32928,  // PlayerResultsPayload of game/characters/player_results.h

    // Known by number only
    Unnamed13 = 13, // WordPayload
    Unnamed40 = 40, // MixerPresetPayload
    Unnamed73 = 73, // WordPayload
    Unnamed32770 = 32770,
    Unnamed32771 = 32771,
    Unnamed32787 = 32787,
    Unnamed32788 = 32788,
    Unnamed32789 = 32789, // WordPayload
    ProtectionStarts = 32790,
    Unnamed32795 = 32795, // WordPayload
    Unnamed32796 = 32796,
    Unnamed32804 = 32804, // four words
    Unnamed32810 = 32810,
    Unnamed32811 = 32811, // 12 bytes
    Unnamed32824 = 32824,
    Unnamed32825 = 32825,
    Unnamed32826 = 32826, // 12 bytes
    Unnamed32836 = 32836,
    Unnamed32837 = 32837,
    Unnamed32845 = 32845,
    Unnamed32889 = 32889,
    Unnamed32902 = 32902,
    Unnamed32921 = 32921,
};

// Payloads. Game clocks are in seconds, positions in metres. Fields named unused are stored and sent, too.

/// One number: an entity, a key, an index, a hash or bits.
struct WordPayload
{
    u32 mValue = 0;
};

struct FloatPayload
{
    f32 mValue = 0;
};

struct FlagPayload
{
    u8 mValue = 0;
};

struct KeyValuePayload
{
    u32 mKey = 0;
    i32 mValue = 0;
};

struct EntityValuePayload
{
    u32 mFirst = 0;
    EntityId mEntity = kNoEntity;
};

struct EntityFlagPayload
{
    EntityId mEntity = kNoEntity;
    u8 mFlag = 0;
    u8 mUnused[3] = {};
};

/// A timeline key and its time, or the change in time.
struct KeyTimePayload
{
    u32 mKey = 0;
    f32 mTime = 0;
};

struct CountPayload
{
    i32 mValue = 0;
    u8 mCheck = 1;   // fire the thresholds in between
    u8 mFromOld = 1; // from the old count on, not only for the last step
    u8 mUnused[2] = {};
};

struct ConsoleValuePayload
{
    u8 mOperation = 0; // 0: set
    u8 mUnused[3] = {};
    f32 mValue = 0;
};

struct RelativeValuePayload
{
    i32 mIsRelative = 0;
    i32 mValue = 0;
};

struct ProxyTargetPayload
{
    EntityId mTarget = kNoEntity;
    EntityId mProxy = kNoEntity;
};

struct LookerCountPayload
{
    i32 mBefore = 0;
    i32 mNow = 0;
};

struct TeleportPayload
{
    u32 mDestinations = 0; // a bit for each one that exists
    Vector3 mPositions[2];
    Quaternion mRotations[2];
    f32 mSecondFadeTime = 0;
    f32 mFirstFadeTime = 0;
    u32 mColour = 0; // 0: no fade
};

struct SpawnRequestPayload
{
    NameHash mBlueprintName = 0; // 0: the spawner chooses
    NameHash mBlueprintCategory = 0;
    u32 mVariant = 0;
    EntityId mSpawnPoint = kNoEntity; // none: the spawner chooses
    u8 mIgnoresLimit = 0;
    u8 mIgnoresState = 0;
    u8 mUnused[2] = {};
};

/// Additional fields for the game's own spawners.
struct GameSpawnRequestPayload : SpawnRequestPayload
{
    i32 mStance = 0;
    u8 mPlayersOnly = 0;
    u8 mExtraFlag = 0;
    u8 mMoreUnused[2] = {};
};

struct LiftNodePayload
{
    u32 mAtOnce = 0; // bit 0
    EntityId mNode = kNoEntity;
};

struct ObjectAnimationPayload
{
    u32 mAnimation = 0;
    u32 mUnused = 0;
    u32 mFlags = 9;
    f32 mBlendTime = 0.2f;
    u32 mWords[2] = {};
    u32 mHasRate = 0;
    f32 mRate = 1;
};

/// Payload of AiMoveEnded: an animation that the AI plays on its character.
struct AiAnimation
{
    f32 mStartTime = -1e30f; // in FrameClock time; default: none
    i32 mTemplate = -1;
    Vector3 mPoint;
    Quaternion mOrientation;
    u32 mFlags = 0; // 1: no position found; 2: moves the body; 4: the body is held
};
static_assert(sizeof(AiAnimation) == 40);

struct AnimationClockPayload
{
    u32 mChanges = 0; // bit 0: cycle, bit 1: speed
    u32 mCycle = 0;
    f32 mSpeed = 0;
};

struct PartPayload
{
    u32 mIndex = 0;
    NameHash mPart = 0;
};

struct PartsPayload
{
    NameHash mParts[8] = {}; // 0: unchanged
};

struct BlastPayload
{
    Vector3 mOffset;
    EntityId mSource = kNoEntity;
    NameHash mBlueprint = 0;
    f32 mAngles[2] = {}; // radians, without a source
};

struct AttachPayload
{
    EntityId mParent = kNoEntity;
    u32 mParameter = 0;
};

struct AttachAtPointPayload
{
    EntityId mParent = kNoEntity;
    u32 mParameter = 0;
    Vector3 mPosition;
    u32 mWords[4] = {};
};

struct AttachAtLocatorPayload
{
    EntityId mParent = kNoEntity;
    u32 mParameter = 0;
    u32 mLocator = 0;
    Vector3 mPosition;
};

struct TransformPayload
{
    Vector3 mPosition;
    Quaternion mRotation;
};

struct PlacingPayload
{
    TransformPayload mPlace;
    u32 mPlacings; // how often the host has put the character somewhere, this time included
};

struct MemberValuePayload
{
    u32 mPath = 0;
    f32 mValue = 0;
};

struct MemberPartsPayload
{
    u32 mPath = 0;
    u32 mMask = 0;
    NameHash mParts[8] = {};
};

struct ModelPartPayload
{
    NameHash mPart = 0;
    u8 mIsSet = 1;
    u8 mIsShown = 0;
    u8 mUnused[2] = {};
};

struct ModelEffectPayload
{
    NameHash mEffect = 0;
    NameHash mLocator = 0; // 0: the middle of the model
    u32 mGoesAlong = 0;    // the effect moves with the model
    u32 mUnused[4] = {};
};

struct BoneEffectPayload
{
    NameHash mEffect = 0;
    i32 mBone = 0;
    Vector3 mPosition; // in the world
    Vector3 mDirection;
};

struct AnimationSetPayload
{
    u32 mWords[2] = {};
    NameHash mSet = 0;
};

struct SkipNodesPayload
{
    u32 mOperation = 0; // 0: the next node's tree, 1: all, 2: that of mNode, 3: cancels skipping
    EntityId mNode = kNoEntity;
};

struct StateMachinePayload
{
    u32 mChanges = 0; // a bit for each of the following
    u8 mFlag = 0;
    u8 mUnused[3] = {};
    u32 mIds[2] = {};
    f32 mRange[2] = {};
};

struct LinkWeight
{
    EntityId mNode = kNoEntity;
    u32 mIsSet = 0;
    f32 mWeight = 0;
};

struct GuidanceNodePayload
{
    EntityId mNode = kNoEntity;
    u8 mPlaces = 0;   // puts the agent there
    u8 mReplaces = 0; // also when another task runs
    u8 mUnused[2] = {};
};

struct MoveRequestPayload
{
    NameHash mMove = 0;
    u16 mFlags = 0; // bit 0: a move manager's own message, bit 1: replaces the current move without asking
    u16 mUnused = 0;
};

struct MoveSequencePayload
{
    NameHash mFirstMove = 0;
    NameHash mLastMove = 0;
};

struct CutscenePayload
{
    NameHash mName = 0;
    f32 mStartTime = 0; // seconds
    u32 mTracks = 0;
    u32 mFlags = 0; // bit 0: from the start, in a loop; bit 1: seeks without sound; bit 2: resumed
};

struct FilmPayload
{
    char mName[64] = {};
    u8 mBytes[4] = {};
    u32 mWords[2] = {};
};

struct MixerPresetPayload
{
    NameHash mPreset = 0;
    f32 mFadeTime = -1; // seconds, below 0: the preset's own
};

struct MusicCuePayload
{
    NameHash mCue = 0;
    u32 mStopsCurrent = 0;
};

struct DialogueResultPayload
{
    u32 mToken = 0;
    u32 mResult = 0;
};

struct DialogueEventPayload
{
    NameHash mEvent = 0;
    u8 mInterrupts = 0;
    u8 mUnused[3] = {};
};

struct SoundZonePayload
{
    u32 mMask = 0;
    u32 mBits = 0;
    u32 mZone = 0;
};

struct StartLinePayload
{
    NameHash mLine = 0;
    EntityId mSpeaker = kNoEntity;
    u32 mPriority = 100;
    u32 mUnused = 0;
    u32 mType = 0;
    u32 mToken = 0;
};

struct StartGameLinePayload
{
    NameHash mLine = 0;
    EntityId mSpeaker = kNoEntity;
    u32 mPriority = 100;
    u32 mType = 0;
    u32 mToken = 0;
};

struct TextureAnimationPayload
{
    NameHash mAnimation = 0;
    i16 mSpeed = 0; // hundredths
    u8 mSequence = 0;
    u8 mUnused = 0;
};

struct LevelRecordsPayload
{
    u32 mMask = 0;
    u32 mBits = 0;
    u32 mCount = 0;
};

struct LevelRecordWordsPayload
{
    u32 mRecord = 0;
    u32 mCount = 0;
};

struct EffectSetPayload
{
    NameHash mName = 0;
    f32 mStrength = 0;
    f32 mTime = 0; // seconds
};

struct PlayerReasonPayload
{
    EntityId mPlayer = kNoEntity;
    u32 mReason = 0;
};

struct EndGamePayload
{
    u32 mKind = 1;
    u32 mWord = 0;
    u32 mOutcome = 0;
    u32 mLastWord = 0;
};

struct JoinSquadPayload
{
    u8 mJoins = 1;
    u8 mUnused[3] = {};
    EntityId mMember = kNoEntity;
};

struct TargetPayload
{
    u32 mComponent = 0;
    u32 mKind = 1;
    EntityId mTarget = kNoEntity;
    f32 mScore = 0;
};

struct RemoveTargetPayload
{
    u32 mComponent = 0;
    u32 mKind = 1;
    EntityId mTarget = kNoEntity;
};

struct TargetFilterPayload
{
    u32 mMode = 1;
    u32 mRule = 3;
    u32 mTeam = 0;
    EntityId mTarget = kNoEntity;
};

struct StancePayload
{
    i32 mStance = 0;
    u8 mFlag = 1;
    u8 mUnused[3] = {};
};

/// A set of player actions, by number.
struct ActionSetPayload
{
    bool Contains(u32 action) const
    {
        const u32 word = action / 32;
        return word < 3 && word < mWordCount && (mWords[word] >> (action % 32) & 1) != 0;
    }

    u32 mWordCount = 3;
    u32 mWords[3] = {};
};

struct EntityConePayload
{
    EntityId mEntity = kNoEntity;
    f32 mCone = 0;
    u8 mThroughScope = 0;
    u8 mUnused[3] = {};
};

struct VehicleSpeedPayload
{
    f32 mMostSpeed = 5; // metres a second
    u32 mAtOnce = 0;
};

struct VehicleDestroyedPayload
{
    Vector3 mHitPosition;
    EntityId mInstigator = kNoEntity;
    EntityId mSecondId = kNoEntity;
};

struct LaunchProjectilePayload
{
    Vector3 mPosition;
    Vector3 mVelocity;
    Quaternion mRotation;
    f32 mDamageScale = 1;
    u32 mItem = 0;
    u32 mIsMounted = 0;
    EntityId mEntity = kNoEntity;
    u32 mWord = 0;
};

struct ReleaseProjectilePayload
{
    u16 mClass = 0x800B;
    u16 mUnused = 0;
    EntityId mProjectile = kNoEntity;
    Vector3 mPosition;
    Quaternion mRotation;
    Vector3 mVelocity;
    f32 mDamageScale = 1;
    f32 mFuseLeft = 0; // seconds
};

struct ItemPayload
{
    u32 mCategory = 0;
    u32 mItem = 0;
    u32 mCounts = 0;
};

struct ConsumablePayload
{
    NameHash mEffect = 0;
    f32 mHealth = 0;
    f32 mDuration = 0; // seconds
};

struct BlendLightPayload
{
    enum Flags : u32
    {
        // Which values apply.
        Colour = 1,
        Radius = 2,
        Intensity = 4,

        Enables = 8,
        DisablesAtEnd = 16,
    };

    Vector3 mColour;
    f32 mRadius = 0;
    f32 mIntensity = 0;
    f32 mDuration = 0; // seconds
    u32 mFlags = 0;
};
static_assert(sizeof(BlendLightPayload) == 28);

struct TagPayload
{
    EntityId mTarget = kNoEntity; // none: a place on the ground
    EntityId mTagger = kNoEntity;
    Vector3 mPosition;
    Vector3 mSecondVector;
    u32 mFlags = 0; // bit 0: tagged, bit 1 with it, bit 2: a place on the ground
};

struct PromptPayload
{
    i32 mSlot = 54;
    u8 mUnused = 0;
    u8 mIsTimed = 0;     // else it stays until HidePrompt
    u8 mHasPriority = 0; // has a place of its own
    u8 mAlsoUnused = 0;
    NameHash mTextCategory = 0;
    NameHash mText = 0;
};

static_assert(sizeof(SpawnRequestPayload) == 20 && sizeof(GameSpawnRequestPayload) == 28);
static_assert(sizeof(TeleportPayload) == 72 && sizeof(FilmPayload) == 76 && sizeof(BlastPayload) == 28);
static_assert(sizeof(AttachAtPointPayload) == 36 && sizeof(AttachAtLocatorPayload) == 24);
static_assert(sizeof(LaunchProjectilePayload) == 60 && sizeof(ReleaseProjectilePayload) == 56);
static_assert(sizeof(TagPayload) == 36 && sizeof(MemberPartsPayload) == 40 && sizeof(StateMachinePayload) == 24);
}
