#include "net/service/join_request.h"

#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/startup/command_line.h"
#include "core/text/narrow_text.h"
#include "core/text/wide_text.h"
#include "play/program_state.h"
#include "play/server_mode.h"

#include <cstring>

namespace Kovra
{
static PendingJoinRequest sRequest;

const PendingJoinRequest &GetJoinRequest()
{
    return sRequest;
}

void ClearJoinRequest()
{
    sRequest = {};
}

bool RequestLobbyJoin(u64 lobby)
{
    if (sRequest.mIsPending || lobby == 0)
    {
        return false;
    }
    sRequest.mIsPending = true;
    sRequest.mLobby = lobby;
    return true;
}

/// Returns 0 if the text isn't a lobby's number.
static u64 ParseLobby(const char *text)
{
    u64 number = 0;
    for (; *text >= '0' && *text <= '9'; ++text)
    {
        if (__builtin_mul_overflow(number, u64{10}, &number) ||
            __builtin_add_overflow(number, u64(*text - '0'), &number))
        {
            return 0;
        }
    }
    return *text == '\0' ? number : 0;
}

bool RequestLobbyJoinText(const char *lobby)
{
    return RequestLobbyJoin(ParseLobby(lobby));
}

void RequestServerJoin(const NetAddress &address, u16 port)
{
    sRequest.mIsPending = true;
    sRequest.mLobby = 0;
    sRequest.mAddress = address;
    sRequest.mPort = port;
}

bool RequestDirectJoin(const char *address)
{
    NetAddress parsed;
    u16 port = 0;
    TextToAddress(address, AddressMode::IPv4, parsed, port);
    const char *colon = strchr(address, ':');
    if (parsed.mIPv4 == 0 || (colon && port == 0 && colon[1] != '0'))
    {
        return false;
    }
    RequestServerJoin(parsed, port);
    return true;
}

void SetJoinPassword(const char *password)
{
    CopyStringBounded(sRequest.mPassword, password, sizeof sRequest.mPassword);
}

void TakeLaunchArguments()
{
    SetLaunchArgumentHandler(
        [](const char *argument, const char *value)
        {
            const auto begins = [argument](const char *name) { return strncmp(argument, name, strlen(name)) == 0; };
            if (begins("+password"))
            {
                SetJoinPassword(value);
            }
            else if (begins("+connect_lobby"))
            {
                RequestLobbyJoinText(value);
            }
            else
            {
                RequestDirectJoin(value);
            }
        });
}

void RegisterJoinCommand()
{
    const ConsolePermissionScope everyone(kConsoleEveryone);
    static constexpr char kHelp[] = "Joins the server at an address, such as 10.0.0.7 or 10.0.0.7:27011";
    RegisterRawTextCommand(
        u"connect",
        [](const char16_t *text, bool)
        {
            if (IsDedicatedServer())
            {
                return ConsolePrint(u"Only players can join a server"); // it would put them all out
            }
            char address[64];
            NarrowText(address, text, sizeof address);
            if (!RequestDirectJoin(address))
            {
                return ConsolePrintLines(kHelp);
            }
            if (GetApplicationState() == ApplicationState::InLevel)
            {
                return ConsolePrint(u"You join when you are back in the menus");
            }
            CloseConsole(false); // the menus show the progress, or ask for a password
            return true;
        },
        kHelp);
}
}
