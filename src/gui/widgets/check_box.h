#pragma once

#include "gui/widgets/value_widget.h"

namespace Kovra
{
/// A choice of yes or no. Children that look different when it is checked have conditions on the same variable.
class CheckBox final : public ValueWidget
{
public:
    enum Flags : u32
    {
        TogglesSideways = 0x1, // by left and right, and not by accept
        FollowsVariable = 0x2, // each frame, else only when its page opens
    };

    CheckBox() : ValueWidget(GUIType::CheckBox) {}

    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool OnInput(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    bool mIsChecked = false;
    u32 mCheckBoxFlags = 0;

protected:
    void TakeFromVariable() override { mIsChecked = mVariable.GetBoundBool(); }
    void StoreInVariable() override { mVariable.WriteBoundBool(mIsChecked); }
    void TakeReport(const GUIEvent &event) override;
    u32 GetAnnouncedValue() const override { return mIsChecked; }

private:
    void SetChecked(bool isChecked);
};
}
