#include "entity/classes/logic/logic_hooks.h"

#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/messages/event_links.h"

namespace Kovra
{
LogicHooks gLogicHooks;

void StartLogicEntities()
{
    StartEventLinks();
    gFlowGraphHooks.mFireLinkSet = [](u16 linkSet, EntityId sender) { FireLinkSetByIndex(linkSet, sender); };
}
}
