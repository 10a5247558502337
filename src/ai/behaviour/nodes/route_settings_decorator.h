#pragma once

#include "ai/behaviour/node_fields.h"
#include "ai/navigation/navigation.h"
#include "ai/navigation/route_settings.h"

namespace Kovra
{
/// Chooses the routes of the walks below it, which find it through GetTaskValue811.
struct RouteSettingsDecorator final : NodeWithFields<DecoratorNode, 811, 4>
{
    static constexpr u32 kId = 811;
    struct Way
    {
        RouteKind mKind;
        RouteSettingsKind mSettingsKind{};
        RouteSettings *mSettings = nullptr; // owned; null: the route's defaults
    };

    using NodeWithFields::NodeWithFields;
    ~RouteSettingsDecorator() override
    {
        delete mPath.mSettings;
        delete mSmoothing.mSettings;
    }
    void TransferFields(NodeFields &fields, u32 version) const override;

    Way mPath{RouteKind::ToNode};
    Way mSmoothing{RouteKind::ShortCuts};

private:
    static void TransferWay(NodeFields &fields, const Way &way);
    void ReadTactics(NodeFields &fields, u32 version) const;
};
}
