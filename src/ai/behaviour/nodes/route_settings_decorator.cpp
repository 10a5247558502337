// Sets how the walks below it find their paths.

#include "ai/behaviour/nodes/route_settings_decorator.h"
#include "ai/behaviour/node_types.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
void RouteSettingsDecorator::TransferWay(NodeFields &fields, const Way &way)
{
    fields(way.mKind, way.mSettingsKind);
    if (fields.IsReading())
    {
        delete std::exchange(fields.Edit(way.mSettings), CreateRouteSettings(way.mSettingsKind));
    }
    if (way.mSettings)
    {
        fields.Stored(*way.mSettings);
    }
}

/// Old versions had no other settings.
void RouteSettingsDecorator::ReadTactics(NodeFields &fields, u32 version) const
{
    delete mPath.mSettings;
    auto *settings = new (std::nothrow) TacticalRouteSettings;
    fields.Edit(mPath) = {RouteKind::Tactical, RouteSettingsKind::Tactical, settings};
    if (!settings)
    {
        fields.GetStream().Fail("no memory for ways");
        return;
    }
    const TacticalSettings &tactics = settings->mTactics;
    fields(tactics.mTestsSight);
    fields.If(version > 1, tactics.mSightWeight);
    fields(tactics.mWantsVisible, tactics.mReference, tactics.mTestsClearance);
    fields.If(version > 1, tactics.mClearanceWeight);
    fields(tactics.mPreferredClearance, tactics.mAvoids);
    fields.If(version > 1, tactics.mAvoidWeight);
    fields(tactics.mAvoidRadius, tactics.mAvoidPosition);
}

void RouteSettingsDecorator::TransferFields(NodeFields &fields, u32 version) const
{
    if (version == 0)
    {
        fields.Unused(4);
    }
    else if (version < 3)
    {
        ReadTactics(fields, version);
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
