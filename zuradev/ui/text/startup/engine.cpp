#include "zuradev/ui/text/startup/engine.h"

#include "ui/settings/catalogue.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/files/catalogue_file_system.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/scope/completion_loader.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

// Each service uses those before it while it starts.
void zuradev_init(catalogue* packages, px_file_system* fs, settings_loader* loader, menu_loader* menus)
{
    NotificationManager::startup();
    zevur::FileManager::startup(std::make_unique<zevur::FileManagerImpl>());
    zevur::FileManager::instance()->addFileSystem(catalogue_file_system::prefix,
                                                  std::make_unique<catalogue_file_system>(packages));
    SyntaxManager::startup();
    SyntaxManager::instance()->init(loader, menus);

    NewSyntaxManager::startup();
    StylerManager::startup();
    SnippetManager::startup();
    MetaInfoManager::startup();
    DictionaryManager::startup();

    g_canvas = new px_canvas;
    g_completion_loader = new completion_loader(packages, fs);
}

void zuradev_shutdown() {}

void zuradev_load_settings(SP<settings> global)
{
    DictionaryManager::instance()->loadOptions(std::move(global));
}

bool zuradev_save_settings(SP<settings> global)
{
    const bool changed = DictionaryManager::instance()->optionsChanged();
    if (changed)
        DictionaryManager::instance()->saveOptions(std::move(global));
    return changed;
}
