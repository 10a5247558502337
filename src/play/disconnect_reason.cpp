#include "play/disconnect_reason.h"

namespace Kovra
{
const char *DisconnectReasonName(DisconnectReason reason)
{
    static constexpr const char *kNames[] = {
        "KOVRA_NDR_NOTDISCONNECTED",
        "KOVRA_NDR_UNKNOWN",
        "KOVRA_NDR_SERVERQUIT",
        "KOVRA_NDR_SERVERKICK",
        "KOVRA_NDR_VOTED",
        "KOVRA_NDR_CHECKSUM",
        "KOVRA_NDR_CHEATING",
        "KOVRA_NDR_AUTH_DENIED",
        "KOVRA_NDR_SERVERFULL",
        "KOVRA_NDR_PASSWORD",
        "KOVRA_NDR_VERSION",
        "KOVRA_NDR_TIMEOUT",
        "KOVRA_NDR_NETWORKING_ERROR",
        "KOVRA_NDR_SERVER_RESET",
        "KOVRA_NDR_WRONG_CHALLENGE_RESPONSE",
        "KOVRA_NDR_CLIENT_RESET",
        "KOVRA_NDR_CONNECTION_DROPPED",
        "KOVRA_NDR_PROFILE_LOGGED_OUT",
        "KOVRA_NDR_FAILED_TO_LIST_SERVER",
        "KOVRA_NDR_IDLE",
    };
    if (reason == DisconnectReason::ClientQuit)
    {
        return "KOVRA_NDR_CLIENTQUIT";
    }
    if (reason == DisconnectReason::LatencyTooHigh)
    {
        return "KOVRA_NDR_LATENCY_TOO_HIGH";
    }
    const u32 number = static_cast<u32>(reason);
    return number < sizeof(kNames) / sizeof(kNames[0]) ? kNames[number] : "";
}
}
