#include "play/save_requests.h"

#include "play/game_settings.h"

namespace Kovra
{
static constexpr u32 kRequestCount = static_cast<u32>(SaveRequest::LoadProfile) + 1;

static void (*sHandlers[kRequestCount])(); // null: nobody saves it
static SaveRequest sRequest;

bool PostSaveRequest(SaveRequest request)
{
    if (sRequest != SaveRequest::None)
    {
        return false;
    }
    sRequest = request;
    return true;
}

SaveRequest GetSaveRequest()
{
    return sRequest;
}

void SetSaveRequestHandler(SaveRequest request, void (*handler)())
{
    sHandlers[static_cast<u32>(request)] = handler;
}

void UpdateProfileSaves()
{
    if (gGameSettings.mIsBenchmark || sRequest == SaveRequest::None)
    {
        return;
    }
    const SaveRequest request = sRequest;
    if (sHandlers[static_cast<u32>(request)])
    {
        sHandlers[static_cast<u32>(request)]();
    }
    sRequest = request == SaveRequest::LoadCheckpoint ? SaveRequest::ReadCheckpoint : SaveRequest::None;
}
}
