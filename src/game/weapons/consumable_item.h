#pragma once

#include "game/weapons/item.h"

namespace Kovra
{
struct ConsumablePayload;

/// An item that its owner consumes for his health.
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
    /// Returns true if the message describes a use of this item.
    bool IsLike(const ConsumablePayload &used) const;

private:
    f32 GetHealthToCome() const;
    void UseConsumable();

    NameHash mEffect = 0;
    f32 mValues[2] = {}; // health, and seconds that it takes
    f32 mHealing = 0;    // health that it was to restore when it was last used
    f32 mUseTime = 0;
};

/// Returns false while the weapon in the hands is in use. For all items that aren't weapons.
bool CanUseBesideWeapon(const Item &item);
}
