#include "net/talk/chat.h"

#include "core/cipher/byte_hash.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "game/characters/character_types.h"
#include "game/match/teams.h"
#include "game/moves/player/player_console.h"
#include "game/moves/player/player_object.h"
#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/kill_feed.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "net/peers/peers.h"
#include "net/service/online_layer.h"
#include "platform/audio/microphone.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
char16_t sText[kMostChatText]; // being written by the player
bool sIsSending;               // sends it with the next frame; console variable

/// Received texts, for pages that show them one by one.
struct KeptText
{
    char16_t mSender[33] = {};
    char16_t mText[kMostChatText] = {};
};
constexpr u32 kKeptTexts = 5;
KeptText sKept[kKeptTexts]; // newest first
u32 sKeptCount;
bool sHasNewText;

/// A program could otherwise write so much that nobody can read the others, and that a server loses slower machines.
RateLimit sTexts(500, 10);

class ChatReceiver final : public PeerListener
{
public:
    void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) override;
};
ChatReceiver sReceiver;
bool sIsListening;
}

static_assert(offsetof(ChatRecord, mSender) == 16 && offsetof(ChatRecord, mText) == 26);

static u16 GetTextChecksum(const ChatRecord &record)
{
    return PacketChecksum16(record.mText, record.mLength, false); // covers half of the bytes, as on all machines
}

bool FinalizeChatMessage(ChatRecord &record, const char16_t *text, u8 channel)
{
    record = {.mChannel = channel};
    record.mLength = CopyWideStringBounded(record.mText, text, kMostChatText);
    record.mChecksum = GetTextChecksum(record);
    return record.mLength != 0;
}

u32 GetSentSize(const ChatRecord &record)
{
    constexpr u32 kWhole = 286;
    return kWhole - 2 * (kMostChatText - record.mLength);
}

bool ReadChatRecord(Span<const u8> data, ChatRecord &outRecord)
{
    outRecord = {};
    std::memcpy(&outRecord, data.mData, std::min<size_t>(data.mCount, sizeof(outRecord)));
    const u32 length = outRecord.mLength;
    if (data.mCount < offsetof(ChatRecord, mText) || outRecord.mTag != 0 || length == 0 || length >= kMostChatText ||
        data.mCount < offsetof(ChatRecord, mText) + length * sizeof(char16_t))
    {
        return false;
    }
    outRecord.mText[length] = 0;
    return outRecord.mChecksum == GetTextChecksum(outRecord);
}

// Sending and receiving

static u8 GetOwnTeam()
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *own = members ? members->FindLocalMember() : nullptr;
    return own ? own->mTeam : kNoLobbyTeam;
}

void ForgetTexts()
{
    sKeptCount = 0;
    sHasNewText = false;
    ClearMessageLog();
    ShowChatBox(false);
}

static void KeepText(const char16_t *sender, const char16_t *text)
{
    std::copy_backward(sKept, sKept + kKeptTexts - 1, sKept + kKeptTexts);
    CopyForeignText(sKept[0].mSender, sender);
    CopyForeignText(sKept[0].mText, text);
    sKeptCount = std::min(sKeptCount + 1, kKeptTexts);
    sHasNewText = true;
}

static void ShowText(const LobbyMember &sender, const ChatRecord &record)
{
    KeepText(sender.mName, record.mText);
    ReceivedChat message{.mSender = sender.mName,
                         .mText = record.mText,
                         .mAudience = static_cast<ChatAudience>(std::min<u8>(record.mChannel, kMostLobbyTeams)),
                         .mIsFromLocalTeam =
                             IsTeamGameType(gGameSettings.mMode) ? sender.mTeam == GetOwnTeam() : !IsAdversarialGame()};
    if (const char16_t *tag = FindText(HashName(Names::kMenuTexts), HashName("Chat.Team")))
    {
        message.mTeamTag = tag;
    }
    OnChatMessage(message);
}

static void ShowServerText(const ChatRecord &record)
{
    constexpr char16_t kServer[] = u"SERVER";
    KeepText(kServer, record.mText);
    OnChatMessage({.mSender = kServer, .mText = record.mText, .mIsFromServer = true});
}

static void ReceiveText(u64 sender, Span<const u8> data)
{
    const LobbyMemberList *members = GetLobby().GetMembers();
    const LobbyMember *member = members ? members->FindLobbyMemberByUser(sender) : nullptr;
    ChatRecord record;
    if (member && !member->mIsLocal && !member->mIsMuted && ReadChatRecord(data, record))
    {
        ShowText(*member, record);
    }
}

void ChatReceiver::OnPeerMessage(u64 sender, u16, Span<const u8> data)
{
    if (sTexts.Take(sender, gFrameTimer.mMilliseconds))
    {
        ReceiveText(sender, data);
    }
}

static bool IsMeant(const ChatRecord &record, const LobbyMember &member)
{
    return record.mChannel == 0 || member.mTeam + 1 == record.mChannel;
}

void HandleServerChat(Span<const u8> data, const LobbyMember *sender)
{
    ChatRecord record;
    Lobby &lobby = GetLobby();
    if (!ReadChatRecord(data, record))
    {
        return;
    }
    if (!sender)
    {
        if (lobby.IsConnectedToServer())
        {
            record.mIsFromServer ? ShowServerText(record) : ReceiveText(record.mSender, data);
        }
        return;
    }
    if (!lobby.IsServer() || !sTexts.Take(sender->mUser, gFrameTimer.mMilliseconds))
    {
        return;
    }
    if (record.mChannel == 0)
    {
        char16_t text[kMostChatText];
        CopyForeignText(text, record.mText);
        ConsolePrint(u"[Chat] %s: %s", sender->mName, text);
    }
    record.mSender = sender->mUser;
    record.mIsFromServer = 0;
    for (const LobbyMember *member : lobby.GetMembers()->GetMembers())
    {
        if (member != sender && IsMeant(record, *member))
        {
            lobby.SendToMember(
                *member, LobbyMessage::Chat, {reinterpret_cast<const u8 *>(&record), GetSentSize(record)});
        }
    }
}

static void SendText(ChatRecord record)
{
    record.mIsFromServer = GetLobby().IsServer();
    const Span<const u8> bytes = {reinterpret_cast<const u8 *>(&record), GetSentSize(record)};
    const bool isOnServer = GetLobby().IsConnectedToServer() || GetLobby().IsServer();
    if (isOnServer)
    {
        GetLobby().SendLobbyMessage(LobbyMessage::Chat, bytes);
    }
    const LobbyMemberList *members = GetLobby().GetMembers();
    for (const LobbyMember *member : members ? members->GetMembers() : Span<LobbyMember *const>())
    {
        if (member->mIsLocal)
        {
            ShowText(*member, record);
        }
        else if (!isOnServer && IsMeant(record, *member))
        {
            GetPeers().SendP2PMessage(member->mUser, PeerMessage::Chat, 0, bytes, true);
        }
    }
}

// Text entry

static void ClearText()
{
    sText[0] = 0;
}

static bool SendOutgoing()
{
    const bool isForTeam = gUsesTeamChat && IsTeamGameType(gGameSettings.mMode) && GetOwnTeam() < kNoLobbyTeam;
    ChatRecord record;
    if (FinalizeChatMessage(record, sText, isForTeam ? static_cast<u8>(GetOwnTeam() + 1) : u8(0)))
    {
        SendText(record);
    }
    ClearText();
    return true;
}

static bool ShowAnswer(const char16_t *text)
{
    AddMessageLine(text);
    return true;
}

/// Players may only run these commands. Others would show where opponents hide, or change the game.
static bool MayBeTyped(const char16_t *line)
{
    char16_t name[kMostChatText] = {};
    for (u32 i = 0; line[i] != 0 && line[i] != u' ' && i + 1 < kMostChatText; ++i)
    {
        name[i] = line[i];
    }
    const ConsoleCommand *command = FindConsoleCommand(name);
    const Var *variable = FindConsoleVariable(name);
    const i32 permission = command ? command->mPermission : variable ? variable->mPermission : 0;
    return (permission & kConsoleInputLine) != 0;
}

/// Runs a line that begins with "/" as a console command, and sends all others.
static bool SubmitChatText()
{
    if (sText[0] != u'/')
    {
        return SendOutgoing();
    }
    bool result = false;
    if (!MayBeTyped(sText + 1) || !RunConsoleLine(sText + 1, &result, ShowAnswer) || !result)
    {
        AddMessageLine(u"Failed to execute command");
    }
    ClearText();
    return true;
}

static bool ClearChatText()
{
    ClearText();
    ShowChatBox(false);
    return true;
}

/// Tells the others whether he has a microphone.
static void UpdateMicrophone()
{
    constexpr u32 kInterval = 5000; // milliseconds
    static u32 sLastLook;
    if (GetLobby().GetMembers() && gFrameTimer.mMilliseconds - sLastLook >= kInterval)
    {
        sLastLook = gFrameTimer.mMilliseconds;
        GetLobby().SetHasMicrophone(HasMicrophone());
    }
}

void UpdateChat()
{
    UpdateMicrophone();
    if (std::exchange(sIsSending, false))
    {
        SendOutgoing();
    }
    if (!sIsListening && IsSteamRunning())
    {
        GetPeers().AddListener(PeerMessage::Chat, sReceiver);
        sIsListening = true;
    }
    const EntityId player = GetLocalPlayerEntityId();
    const i32 team = GetPlayerTeam(player); // may have changed during the game
    SetFeedViewer({player, team != kNoTeam ? team : GetOwnTeam(), IsTeamGameType(gGameSettings.mMode)});
}

void StopChat()
{
    if (std::exchange(sIsListening, false) && IsSteamRunning())
    {
        GetPeers().RemoveListener(sReceiver);
    }
}

// Queries about the latest texts, for pages

template <auto kPart>
static bool PrintKept(i32 index, bool noArgument)
{
    const bool isThere = !noArgument && index >= 0 && static_cast<u32>(index) < sKeptCount;
    return ConsolePrintLine(isThere ? sKept[index].*kPart : u"");
}

static bool PrintAllKept()
{
    for (u32 i = sKeptCount; i > 0; --i)
    {
        ConsolePrint(u"%s: %s", sKept[i - 1].mSender, sKept[i - 1].mText);
    }
    return true;
}

static bool ClearNewText()
{
    sHasNewText = false;
    return true;
}

static bool PrintChannel(i32 kind, bool)
{
    if (kind > 1)
    {
        ConsolePrint(u"Channel type %d is invalid - must be 0 (Voice) or 1 (Text).", kind);
        return false;
    }
    const bool isForTeam = kind == 1 && gUsesTeamChat && GetOwnTeam() < kNoLobbyTeam;
    return ConsolePrint(u"%d", isForTeam ? GetOwnTeam() + 1 : 0);
}

static bool PrintIsTalking()
{
    const bool isTalking = IsSteamRunning() && GetVoiceChat().IsPlayerTalking(GetPeers().GetNode().GetUser());
    return ConsolePrint(u"%d", isTalking);
}

static void RegisterKeptTexts()
{
    std::fill(std::begin(sKept), std::end(sKept), KeptText());
    sKeptCount = 0;
    sHasNewText = false;
    RegisterUnsignedCommand(u"Network.Chat.GetMessageText", PrintKept<&KeptText::mText>);
    RegisterUnsignedCommand(u"Network.Chat.GetMessageSender", PrintKept<&KeptText::mSender>);
    RegisterUnsignedCommand(u"Network.Chat.GetLocalActiveChannel",
                            PrintChannel,
                            "Gets the local player's active (i.e. outgoing) channel for chat. Argument must be "
                            "supplied: 0 = Voice, 1 = Text.")
        ->mNeedsArgument = true;
    RegisterCommand(u"Network.Chat.GetTextBlob", PrintAllKept);
    RegisterCommand(u"Network.Chat.IsLocalPlayerTalking", PrintIsTalking);
    RegisterCommand(u"Network.Chat.IsLocalMicAttached", [] { return ConsolePrint(u"%d", HasMicrophone()); });
    RegisterCommand(u"Network.Chat.IsNewTextAvailable", [] { return ConsolePrint(u"%d", sHasNewText); });
    RegisterCommand(u"Network.Chat.ClearNewTextAvailable", ClearNewText);
}

static void AddLineAbout(const char *key, const LobbyMember &member)
{
    const char16_t *format = FindText(HashName(Names::kMenuTexts), HashName(key));
    char16_t name[kMostPlayerName + 1], line[kMostChatLine + 1];
    CopyForeignText(name, member.mName);
    if (format && name[0] != 0)
    {
        FormatWideString(line, std::size(line), format, name);
        AddSystemLine(line);
    }
}

void AddJoinedLine(const LobbyMember &member)
{
    AddLineAbout("Chat.Joined", member);
}

void AddLeftLine(const LobbyMember &member)
{
    AddLineAbout("Chat.Left", member);
}

static bool ConsumeMessage()
{
    sIsSending = sText[0] != 0;
    return true;
}

static bool ClearMessage()
{
    if (!sIsSending)
    {
        ClearText();
    }
    return true;
}

void StartChat()
{
    ClearText();
    sIsSending = false;
    RegisterKeptTexts();
    RegisterStringVariable(u"Network.Chat.OutgoingMessage", sText, std::size(sText));
    RegisterBoolVariable(u"Network.Chat.IsSendingMessage", &sIsSending);
    RegisterCommand(u"Network.Chat.ConsumeMessage",
                    ConsumeMessage,
                    "Sends the message in the outgoing buffer (if it is not empty)");
    RegisterCommand(u"Network.Chat.ClearMessage",
                    ClearMessage,
                    "Clears the message from the outgoing buffer (if it is not being sent)");
    RegisterCommand(u"Dravik2.Chat.SubmitChatText", SubmitChatText);
    RegisterCommand(u"Dravik2.Chat.ClearChatText", ClearChatText);
}
}
