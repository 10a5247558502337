#include "entity/classes/logic/logic_hooks.h"

namespace Kovra
{
LogicHooks gLogicHooks;
}
