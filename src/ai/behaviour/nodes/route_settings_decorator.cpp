// Says how the walks below it find their ways.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/nodes/route_settings_decorator.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
void RouteSettingsDecorator::TransferWay(NodeFields &fields, Way &way)
{
    fields(way.mKind, way.mSettingsKind);
    if (fields.IsReading())
    {
        delete way.mSettings;
        way.mSettings = CreateRouteSettings(way.mSettingsKind);
    }
    if (way.mSettings)
    {
        fields.IsReading() ? way.mSettings->Read(fields.GetStream()) : way.mSettings->Write(fields.GetStream());
    }
}

void RouteSettingsDecorator::TransferFields(NodeFields &fields, u32 version)
{
    if (version == 0)
    {
        fields.Skip(4);
    }
    else if (version < 3)
    {
        fields.GetStream().Fail("ways to look for, of an old version");
    }
    else
    {
        TransferWay(fields, mPath);
        version == 3 ? fields(mSmoothing.mKind) : TransferWay(fields, mSmoothing);
    }
}

using RouteSettingsTask = TaskWithState<DecoratorTask, RouteSettingsDecorator::kId>;

const NodeType kRouteSettingsNodeType{RouteSettingsDecorator::kId,
                                      MakeNode<RouteSettingsDecorator>,
                                      MakeTask<RouteSettingsTask>(),
                                      MakeTask<RouteSettingsTask>()};
}
