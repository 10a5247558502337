#include "flow/flow_hooks.h"

namespace Kovra
{
FlowHooks gFlowHooks;
}
