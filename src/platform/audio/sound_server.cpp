#include "platform/audio/drivers.h"

#include <pulse/pulseaudio.h>

namespace Kovra
{
static void ReadServerInfo(pa_context *, const pa_server_info *info, void *lacksCard)
{
    *static_cast<bool *>(lacksCard) = info && (!info->default_sink_name || !info->default_source_name);
}

bool IsSoundServerWithoutCard()
{
    pa_mainloop *loop = pa_mainloop_new();
    pa_context *context = pa_context_new(pa_mainloop_get_api(loop), "Gravecall");
    bool lacksCard = false;
    pa_operation *request = nullptr;
    pa_context_connect(context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
    while (PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) &&
           (!request || pa_operation_get_state(request) == PA_OPERATION_RUNNING) &&
           pa_mainloop_iterate(loop, 1, nullptr) >= 0)
    {
        if (!request && pa_context_get_state(context) == PA_CONTEXT_READY)
        {
            request = pa_context_get_server_info(context, ReadServerInfo, &lacksCard);
        }
    }
    if (request)
    {
        pa_operation_unref(request);
    }
    pa_context_disconnect(context);
    pa_context_unref(context);
    pa_mainloop_free(loop);
    return lacksCard;
}
}
