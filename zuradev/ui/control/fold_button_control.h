#pragma once

#include "ui/widgets/button_control.h"

class TextBufferView;
struct FoldCandidate;

// Stands in the gutter beside a line, and folds the block below that or opens its fold. While the block is open the
// button is in the state "expanded".
class fold_button_control final : public button_control
{
public:
    explicit fold_button_control(SP<TextBufferView> view);

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void stand_for(const FoldCandidate& candidate);

private:
    void on_click(const SP<TextBufferView>& view) const;

    int64_t fold_point = 0;
};
