#include "zuradev/ui/text/startup/engine.h"

#include "tests/support/fresh_process.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"
#include "tests/support/value_literal.h"
#include "ui/settings/catalogue.h"
#include "ui/settings/settings.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"

// The engine starts once in a process, and never stops.
TEST(Engine, ServesADocumentAndKeepsItsIgnoredWords)
{
    in_fresh_process([] {
        const temp_dir packages;
        packages.write("Words/tiny.aff", "SET UTF-8\n");
        packages.write("Words/tiny.dic", "1\nknown\n");
        const SP<catalogue> scanned =
            new catalogue(start_main_loop(), packages.path(), {}, {}, {}, default_file_compare, nullptr, 0);
        drain_main_queue();
        zuradev_init(scanned.get(), start_main_loop(), nullptr, nullptr);

        const auto global = make_sp<settings>(
            parsed("{'ignored_words': ['old'], 'spell_check': true, 'dictionary': 'Packages/Words/tiny.dic'}")
                .as_map());
        zuradev_load_settings(global);
        EXPECT_FALSE(zuradev_save_settings(global));

        const auto buffer = make_sp<TextBuffer>();
        buffer->apply(global);
        buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(packages.write("text", "known old novel")),
                                                             FileEncoding::Undefined));
        run_for(std::chrono::milliseconds(50));
        EXPECT_TRUE(buffer->isReading());
        begin_reading_files();
        ASSERT_TRUE(run_until([&] { return !buffer->isReading(); }));
        EXPECT_EQ(buffer->countMisspelledWords(), 1u);

        DictionaryManager::instance()->ignoreWord(L"novel");
        EXPECT_EQ(buffer->countMisspelledWords(), 0u);
        EXPECT_TRUE(zuradev_save_settings(global));
        EXPECT_EQ(global->values["ignored_words"].as_vector().size(), 2u);
    });
}
