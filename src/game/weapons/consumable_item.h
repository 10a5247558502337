#pragma once

#include "game/weapons/item.h"

namespace Kovra
{
struct ConsumablePayload;

/// What its owner uses up for his health.
class ConsumableItem : public Item
{
public:
    ConsumableItem(InventoryCategory &category, NameHash id);

    void LoadItemData() override;
    bool CanUseNow() const override;
    bool CanUseItem(u8 action, u8 parameter) const override;
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemMirror() override;
    /// It does what such a message says.
    bool IsLike(const ConsumablePayload &used) const;

private:
    void UseConsumable() const;

    NameHash mEffect = 0;
    f32 mValues[2] = {}; // what it gives at once, and how long the rest takes
};

/// Not while the weapon in the hands is in use. For all items that aren't weapons.
bool CanUseBesideWeapon(const Item &item);
}
