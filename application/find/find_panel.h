#pragma once

#include "application/find/search_panel.h"

class excursion;

enum class find_panel_mode
{
    find,
    incremental_find, // searches at every key
    replace,
};

// The panel that searches the sheet on display.
class find_panel final : public search_panel
{
public:
    find_panel(find_panel_mode mode, find_state* state, settings_loader* loader);
    ~find_panel() override;

    void show(sheet* shown, const value& args) override;
    void sheet_changed(sheet* shown) override;

    // After an incremental search, the view goes back to where that began.
    void cancel() override;
    void hide() override;
    void give_way(const dialog_panel_control* next) override;

private:
    void leave();
    std::vector<row> create_rows() override;
    row create_find_row();
    row create_replace_row();
    void search_as_typed();

    const find_panel_mode mode;
    SP<find_field> find_text;

    // Where an incremental search began, while that panel is shown over a sheet.
    std::shared_ptr<excursion> origin;
    int64_t origin_position = 0;
};
