#include "play/flow_hooks.h"

namespace Kovra
{
FlowHooks gFlowHooks;
}
