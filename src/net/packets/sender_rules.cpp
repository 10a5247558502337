#include "net/packets/sender_rules.h"

#include "core/console/print.h"
#include "core/streams/bit_stream.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "entity/classes/triggers/look_at_trigger.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/remote_messages.h"
#include "game/cameras/bulletcam/bullet_cam_record.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_info.h"
#include "game/objects/impacts.h"
#include "game/objects/projectile.h"
#include "game/objects/turret.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/bullet_path.h"
#include "net/lobby/lobby.h"

namespace Kovra
{
namespace
{
enum class Whose : u8
{
    Own,    // the receiver belongs to the sender: his player or character, his gun, the object that he throws
    Named,  // the second id belongs to the sender, and so does the entity that the payload names
    Anyones // the receiver may belong to any player
};

constexpr u16 kGame = 0;      // the game system, not an entity
constexpr u16 kAnyClass = ~0; // any class of entity

struct SenderRule
{
    MessageId mId;
    Whose mWhose;
    u16 mReceiver; // kGame, kAnyClass or a class
    u16 mOtherReceiver = mReceiver;
    /// Finds the entity that the payload names as the one who did it. Null if the message's handler checks that.
    EntityId (*mFindDoer)(const EntityMessage &message) = nullptr;
    /// Returns false for what honest programs don't tell. Null if the message's handler checks that.
    bool (*mIsPossible)(const EntityMessage &message) = nullptr;
};

template <class Record>
EntityId FindShooter(const EntityMessage &message)
{
    Record record;
    return ReadImpactRecord(message, record) ? record.mShooter : kNoEntity;
}

EntityId FindWhoMissed(const EntityMessage &message)
{
    const auto *miss = message.GetPayload<NearMissPayload>();
    return miss ? miss->mShooter : kNoEntity;
}

EntityId FindMarksman(const EntityMessage &message)
{
    BulletCamRecord record;
    BitReader reader(message.mPayload, message.mPayloadSize);
    return ReadBulletCamRecord(reader, record) ? record.mShooter : kNoEntity;
}

using enum Whose;
constexpr SenderRule kRules[] = {
    // Actions of a player's character
    {MessageId::PlayerState, Own, kActorClass},
    {MessageId::PackedPlayerState, Own, kActorClass},
    {MessageId::RequestMove, Own, kActorClass},
    {MessageId::EndMove, Own, kActorClass},
    {MessageId::MoveFinished, Own, kActorClass},
    {MessageId::StartReviving, Own, kActorClass},
    {MessageId::StopReviving, Own, kActorClass},
    {MessageId::ItemSelection, Own, kActorClass, Turret::kClass},
    {MessageId::ItemStep, Own, kActorClass, Turret::kClass},
    {MessageId::AmmoState, Own, kActorClass, Turret::kClass},
    {MessageId::SelectItem, Own, kActorClass, Turret::kClass},
    {MessageId::LaunchProjectile, Own, kActorClass},
    {MessageId::ReleaseProjectile, Own, kActorClass},
    {MessageId::PlaceItem, Own, kActorClass},
    {MessageId::ConsumableUsed, Own, kActorClass},
    {MessageId::TakePickup, Own, kActorClass},
    {MessageId::RaiseAchievementEvent, Own, kActorClass, kPlayerInfoClass},
    {MessageId::PauseRequestOn, Own, kPlayerInfoClass},
    {MessageId::PauseRequestOff, Own, kPlayerInfoClass},
    {MessageId::PlayerResults, Own, kPlayerInfoClass},
    {MessageId::Destroy, Own, GenericProjectile::kClass},
    {MessageId::BulletCamTimeLeft, Own, kActorClass},

    // His actions on others
    {MessageId::PackedDamage, Named, kAnyClass},
    {MessageId::PackedEntityHit, Named, kAnyClass, kAnyClass, FindShooter<EntityImpactRecord>, IsPossibleMark},
    {MessageId::NearMiss, Named, kActorClass, kActorClass, FindWhoMissed},
    {MessageId::ItemCleared, Named, kActorClass},
    {MessageId::PackedExplosion, Named, kGame},
    {MessageId::PackedHitRecord, Named, kGame, kGame, FindShooter<ImpactRecord>, IsPossibleMark},
    {MessageId::PackedShotTrail, Named, kGame, kGame, nullptr, IsPossibleTrail},
    {MessageId::BulletCamRecord, Named, kGame, kGame, FindMarksman, IsPossibleShow},
    {MessageId::Tag, Named, kGame},
    {MessageId::RequestRespawn, Named, kGame},
    {MessageId::RequestTeam, Named, kGame},
    {MessageId::SkipCutscenes, Named, kGame},

    // Requests that any player may make
    {MessageId::Trigger, Anyones, InteractionTrigger::kClass, SearchTrigger::kClass},
    {MessageId::Untrigger, Anyones, InteractionTrigger::kClass, SearchTrigger::kClass},
    {MessageId::SearchBegins, Anyones, SearchTrigger::kClass},
    {MessageId::SearchEnds, Anyones, SearchTrigger::kClass},
    {MessageId::LookerCountChanged, Anyones, LookAtTrigger::kClass},
    {MessageId::ActionKeyPressed, Anyones, kGame},
    {MessageId::RequestState, Anyones, kAnyClass},
    {MessageId::PlayerReady, Anyones, kGame},
    {MessageId::LeaveIdlePlayer, Anyones, kGame},
    {MessageId::AppearanceAndLoadout, Anyones, kGame},
    {MessageId::AskRestart, Anyones, kGame},
    {MessageId::HudEventFirst, Anyones, kGame}, // its handler checks whose it is
    {MessageId::HudEventSecond, Anyones, kGame},
    {MessageId::AnswerRestart, Anyones, kGame},
};

/// Recent messages from one machine.
struct SenderLog
{
    EntityId mPlayer = kNoEntity; // the machine's player, as slots are reused
    u32 mSecond = 0;
    u32 mMessages = 0;      // in that second
    u32 mStateRequests = 0; // among them
    u32 mBytes = 0;         // of their payloads
};

constexpr u32 kMostMessages = 1000; // per second: one shot of a shotgun makes dozens
constexpr u32 kMostStateRequests = 300;
// The host passes much of it on to all others, and loses those whose connection has no room left (32 KB). A mounted gun
// that shoots into a crowd makes 6,500.
constexpr u32 kMostBytes = 12'000;
constexpr u32 kMostSlots = 64;

SenderLog sLogs[kMostSlots];
}

static SenderLog &FindLog(i32 machine)
{
    SenderLog &log = sLogs[static_cast<u32>(machine) % kMostSlots];
    if (const EntityId player = GetMachine(machine).mPlayers[0]; log.mPlayer != player)
    {
        log.mPlayer = player;
        log.mSecond = log.mMessages = log.mStateRequests = log.mBytes = 0;
    }
    return log;
}

static bool IsFlooding(SenderLog &log, const EntityMessage &message)
{
    if (const u32 second = gFrameTimer.mMilliseconds / 1000; log.mSecond != second)
    {
        log.mSecond = second;
        log.mMessages = log.mStateRequests = log.mBytes = 0;
    }
    const bool isKept = message.mId == MessageId::PlayerState || message.mId == MessageId::PackedPlayerState;
    log.mBytes += isKept ? 0 : message.mPayloadSize;
    log.mStateRequests += message.mId == MessageId::RequestState;
    return ++log.mMessages > kMostMessages || log.mStateRequests > kMostStateRequests || log.mBytes > kMostBytes;
}

static bool IsReceiver(const SenderRule &rule, const BaseEntity *entity)
{
    if (rule.mReceiver == kGame || !entity)
    {
        return rule.mReceiver == kGame && !entity;
    }
    const u16 classId = entity->GetClassId();
    return rule.mReceiver == kAnyClass || rule.mReceiver == classId || rule.mOtherReceiver == classId;
}

static bool IsTheirs(const SenderRule &rule, const EntityMessage &message)
{
    const EntityId whose = rule.mWhose == Own ? message.mAddress : message.mSecondId;
    return rule.mWhose == Anyones || (MayActForPlayer(message, FindPlayerBehind(whose)) &&
                                      (!rule.mFindDoer || rule.mFindDoer(message) == message.mSecondId));
}

/// Returns null if the message's sender may not send it to that receiver.
static const SenderRule *FindRule(const EntityMessage &message, const BaseEntity *entity)
{
    for (const SenderRule &rule : kRules)
    {
        if (rule.mId == message.mId)
        {
            return IsReceiver(rule, entity) && IsTheirs(rule, message) ? &rule : nullptr;
        }
    }
    return nullptr;
}

/// True if the message names an entity that no longer exists. It is late, as shots may be, and nobody's fault.
static bool NamesWhoHasGone(const EntityMessage &message)
{
    constexpr EntityId kFirstId = 1000; // below: MessageAddress
    const auto isGone = [](EntityId id) { return id >= kFirstId && id != kNoEntity && !FindEntity(id); };
    return isGone(message.mAddress) || isGone(message.mSecondId);
}

/// Tells the admin who sent the message, but not each time: a modified program could fill the log.
static void Report(const EntityMessage &message)
{
    constexpr u32 kInterval = 600'000; // milliseconds
    static RateLimit sReports(kInterval, 5);
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *sender = members ? members->FindLobbyMemberById(message.mSenderPlayer) : nullptr;
    if (sReports.Take(sender ? sender->mUser : message.mSenderPlayer, gFrameTimer.mMilliseconds))
    {
        ConsolePrint(u"%s may not send message %d to %d",
                     sender ? sender->mName : u"A player",
                     static_cast<u32>(message.mId),
                     message.mAddress);
    }
}

bool MaySendToHost(const EntityMessage &message)
{
    SenderLog &log = FindLog(message.mSenderMachine);
    if (IsFlooding(log, message))
    {
        return false;
    }
    const BaseEntity *entity = message.mAddress == ToGameSystem ? nullptr : FindEntity(message.mAddress);
    const bool isThere = message.mAddress == ToGameSystem || entity;
    if (const SenderRule *rule = isThere ? FindRule(message, entity) : nullptr)
    {
        return !rule->mIsPossible || rule->mIsPossible(message);
    }
    if (!NamesWhoHasGone(message))
    {
        Report(message);
    }
    return false;
}

void StartSenderRules()
{
    gMayBeSent = MaySendToHost;
}
}
