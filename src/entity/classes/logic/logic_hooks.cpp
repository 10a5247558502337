#include "entity/classes/logic/logic_hooks.h"

#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/messages/event_links.h"
#include "entity/messages/system_messages.h"

namespace Kovra
{
LogicHooks gLogicHooks;

void StartLogicEntities()
{
    StartEventLinks();
    StartSystemMessages();
    gFlowGraphHooks.mFireLinkSet = [](u16 linkSet, EntityId sender) { FireLinkSetByIndex(linkSet, sender); };
}
}
