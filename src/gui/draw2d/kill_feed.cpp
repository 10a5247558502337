/*
 * Keeps the latest deaths in a ring and answers the HUD's console commands about them.
 * AddKillMessage and AddDeathMessage store copies in sMessages, stamped with the game clock, by
 * which DropKillMessagesBefore later removes them. Each command is an instance of AskCommand,
 * which prints 1 or 0, or of ShowCommand, which shows a value; both find the message by its index
 * and hand it to a small function given as template argument. Whether a party is a friend isn't
 * stored but worked out from gFeedViewer at each question.
 */
#include "gui/draw2d/kill_feed.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/foreign_text.h"
#include "core/time/frame_timer.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/recent_ring.h"
#include "gui/elements/row_content.h"
#include "resources/textures/tiles.h"

#include <utility>

namespace Kovra
{
namespace
{
struct Party
{
    char16_t mName[kMostPlayerName + 1] = {};
    i32 mTeam = kNoFeedTeam;
    EntityId mId = kNoEntity;
};

// A death without a killer keeps the defaults of mVictim, mWeapon and mDistance. Readers must look
// at mHasKiller before they trust these.
struct KillMessage
{
    f32 mTime = 0; // of the game clock
    Party mKiller; // without one: who has died
    Party mVictim;
    NameHash mPicture = 0;
    KillWeaponKind mWeapon = KillWeaponKind::None;
    f32 mDistance = 0;
    bool mHasKiller = false;
};
}

FeedViewer gFeedViewer;

// A ninth message pushes out the oldest. Since index 0 is the newest, each added message moves the
// others up by one index.
static RecentRing<KillMessage, 8> sMessages;

static Party ToParty(const FeedPlayer &player)
{
    Party party{.mTeam = player.mTeam, .mId = player.mId};
    // The text is copied into the party, so the message doesn't depend on the caller's pointer
    // afterwards. A null name becomes "?".
    CopyForeignText(party.mName, player.mName ? player.mName : u"?");
    return party;
}

void AddKillMessage(const FeedPlayer &killer, const FeedPlayer &victim, NameHash picture, KillWeaponKind weapon,
                    f32 distance)
{
    sMessages.AddNewest({.mTime = gFrameTimer.mGameClock,
                         .mKiller = ToParty(killer),
                         .mVictim = ToParty(victim),
                         .mPicture = picture,
                         .mWeapon = weapon,
                         .mDistance = distance,
                         .mHasKiller = true});
}

void AddDeathMessage(const FeedPlayer &victim, NameHash picture)
{
    // The one who died takes the killer's place, so the HUD shows that name through the same
    // commands as a killer's name.
    sMessages.AddNewest({.mTime = gFrameTimer.mGameClock, .mKiller = ToParty(victim), .mPicture = picture});
}

void ClearKillFeed()
{
    sMessages.Clear();
}

void DropKillMessagesBefore(f32 time)
{
    const auto isOld = [time](const KillMessage &message)
    { return message.mTime < time || message.mTime > gFrameTimer.mGameClock; }; // the clock restarts with each game
    // Messages are added in the order of time, so the search can stop at the first one that is
    // recent enough. The count is tested first because FindOldest returns null for an empty ring.
    while (sMessages.GetCount() > 0 && isOld(*sMessages.FindOldest()))
    {
        sMessages.DropOldest();
    }
}

using Message = const KillMessage &;

/// Console command that prints 1 if the message has the property, else 0.
template <bool (*kHolds)(Message)>
static bool AskCommand(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    // A negative index turns into a huge unsigned one, which lies past the oldest message and
    // finds nothing. The command then prints 0 and returns false.
    const KillMessage *message = sMessages.Find(static_cast<u32>(index));
    ConsolePrintLine(message && kHolds(*message) ? u"1" : u"0");
    return message != nullptr;
}

/// Console command that prints a text of the message, or fills a picture.
template <void (*kShow)(Message)>
static bool ShowCommand(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const KillMessage *message = sMessages.Find(static_cast<u32>(index));
    // Both branches of the conditional must have type void, hence the cast. Without a message an
    // empty line is printed, so that the reader gets an empty text.
    message ? kShow(*message) : void(ConsolePrintLine(u""));
    return message != nullptr;
}

/// Compares the party's team at the time of the kill with the viewer's team now, as the colours do.
static bool IsFriend(const Party &party)
{
    // Outside team games nobody is a friend, so the names count as remote, the viewer's own
    // included.
    return gFeedViewer.mIsTeamGame && party.mTeam == gFeedViewer.mTeam;
}

static bool InvolvesViewer(Message message)
{
    const EntityId viewer = gFeedViewer.mPlayer;
    // Without the test for kNoEntity, an unset viewer would match the empty victim of a death
    // without a killer.
    return viewer != kNoEntity && (message.mKiller.mId == viewer || message.mVictim.mId == viewer);
}

/// Mirrors the weapon if there is a killer, so that it points from his name to the victim's.
static void ShowPicture(Message message)
{
    const TextureTile *tile = FindTextureTile(message.mPicture);
    if (!tile)
    {
        ApplyImageSourceToTarget({.mTile = message.mPicture}); // nothing is drawn, not the row's last picture
        return;
    }
    ImageSource source{.mTexture = tile->mTexture,
                       .mTextureRect = {{tile->mFirstU, tile->mFirstV}, {tile->mSecondU, tile->mSecondV}}};
    if (message.mHasKiller)
    {
        // Swapping the left and right edges mirrors the tile: U from 0.25 to 0.5 becomes 0.5 to
        // 0.25.
        std::swap(source.mTextureRect.mMin.x, source.mTextureRect.mMax.x);
    }
    ApplyImageSourceToTarget(source);
}

static bool IsThere(Message)
{
    return true;
}

template <bool kIsFriend>
static bool IsKillerFriendly(Message message)
{
    return IsFriend(message.mKiller) == kIsFriend;
}

template <bool kIsFriend>
static bool IsVictimFriendly(Message message)
{
    // False for both values of kIsFriend if there is no killer, so neither of the victim's names
    // is visible.
    return message.mHasKiller && IsFriend(message.mVictim) == kIsFriend;
}

template <KillWeaponKind kKind>
static bool ShowsWeapon(Message message)
{
    // Deaths without a killer count as Item, although their stored weapon is None, so their
    // picture is shown in the place for items.
    return (message.mHasKiller ? message.mWeapon : KillWeaponKind::Item) == kKind;
}

static bool HasDistance(Message message)
{
    // Hidden for items, and through ShowsWeapon also for deaths without a killer, whose distance
    // was never set.
    return !ShowsWeapon<KillWeaponKind::Item>(message);
}

template <Party KillMessage::*kParty>
static void PrintName(Message message)
{
    ConsolePrintLine((message.*kParty).mName);
}

static void PrintDistance(Message message)
{
    ConsolePrint(u"%'2.1fm", message.mDistance);
}

void RegisterKillFeedCommands()
{
    // In these names "Local" stands for the viewer's team and "Remote" for everyone else; for a
    // killer exactly one of the two is 1. Only KilledMessageIsLocalPlayer asks about the viewer,
    // as killer or victim.
    static constexpr struct
    {
        const char16_t *mName;
        bool (*mFunction)(i32 index, bool noArgument);
    } kCommands[] = {
        {u"Dravik2.Chat.GetKilledMessageForDisplay", AskCommand<IsThere>},
        {u"Dravik2.Chat.KilledMessageKillerName", ShowCommand<PrintName<&KillMessage::mKiller>>},
        {u"Dravik2.Chat.KilledMessageLocalKillerNameVisibility", AskCommand<IsKillerFriendly<true>>},
        {u"Dravik2.Chat.KilledMessageRemoteKillerNameVisibility", AskCommand<IsKillerFriendly<false>>},
        {u"Dravik2.Chat.KilledMessageWeaponIcon", ShowCommand<ShowPicture>},
        {u"Dravik2.Chat.KilledMessageVictimName", ShowCommand<PrintName<&KillMessage::mVictim>>},
        {u"Dravik2.Chat.KilledMessageLocalVictimNameVisibility", AskCommand<IsVictimFriendly<true>>},
        {u"Dravik2.Chat.KilledMessageRemoteVictimNameVisibility", AskCommand<IsVictimFriendly<false>>},
        {u"Dravik2.Chat.KilledMessageDistance", ShowCommand<PrintDistance>},
        {u"Dravik2.Chat.KilledMessageDistanceVisibility", AskCommand<HasDistance>},
        {u"Dravik2.Chat.KilledMessageWeaponIsRifle", AskCommand<ShowsWeapon<KillWeaponKind::Rifle>>},
        {u"Dravik2.Chat.KilledMessageWeaponIsPistol", AskCommand<ShowsWeapon<KillWeaponKind::Pistol>>},
        {u"Dravik2.Chat.KilledMessageWeaponIsItem", AskCommand<ShowsWeapon<KillWeaponKind::Item>>},
        {u"Dravik2.Chat.KilledMessageIsLocalPlayer", AskCommand<InvolvesViewer>},
    };
    for (const auto &command : kCommands)
    {
        RegisterUnsignedCommand(command.mName, command.mFunction);
    }
}
}
