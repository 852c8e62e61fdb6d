#include "application/shell/package_setup.h"

#include "application/plugins/python_runtime.h"
#include "base/directory_scan.h"
#include "base/log.h"
#include "base/path.h"

#include <Python.h>

#include <ctime>

namespace
{

constexpr char installed_folder[] = "/Installed Packages";
constexpr char pristine_folder[] = "/Pristine Packages";

using python_object = std::unique_ptr<PyObject, decltype([](PyObject* object) { Py_DECREF(object); })>;

void list_archives(const std::string& folder, std::vector<file_info>* out, memory_arena* arena)
{
    scan_dir(folder, "*.corvane-package", false, nullptr, nullptr, out, arena);
}

bool has_package_folder(const std::string& data_dir, const_substring name)
{
    const std::string path = data_dir + "/Packages/" + name.str();
    if (directory_exists(path.c_str()))
        return true;
    log_helper() << "there is no " << path << ", running PackageSetup";
    return false;
}

std::string backup_folder(const std::string& data_dir)
{
    const time_t now = time(nullptr);
    tm local{};
    char stamp[256] = "";
    strftime(stamp, sizeof stamp, "%Y%m%d%H%M%S", localtime_r(&now, &local));
    return data_dir + "/Backup/" + stamp;
}

python_object upgrade_arguments(const std::string& source_dir, const std::string& data_dir)
{
    const auto path = [](const std::string& text) { return PyUnicode_DecodeFSDefault(text.c_str()); };
    return python_object(Py_BuildValue("(NNNNN)", path(source_dir), path(data_dir + installed_folder),
                                       path(data_dir + pristine_folder), path(data_dir + "/Packages"),
                                       path(backup_folder(data_dir))));
}

} // namespace

bool should_run_package_setup(const std::string& source_dir, const std::string& data_dir)
{
    memory_arena arena(4096);
    std::vector<file_info> sources, copies;
    list_archives(source_dir, &sources, &arena);
    list_archives(data_dir + installed_folder, &sources, &arena);
    list_archives(data_dir + pristine_folder, &copies, &arena);
    if (sources.size() != copies.size())
    {
        log_helper() << "source packages: " << sources.size() << " installed packages: " << copies.size()
                     << ", running PackageSetup";
        return true;
    }

    if (!has_package_folder(data_dir, "User"))
        return true;
    for (const file_info& source : sources)
    {
        if (!has_package_folder(data_dir, base_name(source.name)))
            return true;
        const std::string path = data_dir + pristine_folder + '/' + leaf_name(source.name).str();
        if (file_info copy; !stat_file(path.c_str(), &copy) || copy.size != source.size || copy.mtime < source.mtime)
        {
            log_helper() << "package " << source.name << " is newer than the installed version (" << path
                         << "), running PackageSetup";
            return true;
        }
    }
    log_helper() << "PackageSetup not required";
    return false;
}

bool run_package_setup(const std::string& source_dir, const std::string& data_dir, std::string* output)
{
    const python_lock lock;
    const scope_set_current_directory beside_executable;
    begin_capture_output();
    const auto fail = [&](const char* heading) {
        print_python_error();
        *output = heading + end_capture_output();
        return false;
    };

    const python_object module(PyImport_ImportModule("PackageSetup"));
    if (!module)
        return fail("Failed to load module\n\n");
    const python_object upgrade(PyObject_GetAttrString(module.get(), "upgrade"));
    if (!upgrade || !PyCallable_Check(upgrade.get()))
        return fail("Can't find function\n\n");
    const python_object arguments = upgrade_arguments(source_dir, data_dir);
    if (!arguments)
        return fail("Unable to create args");

    const python_object result(PyObject_CallObject(upgrade.get(), arguments.get()));
    if (!result)
    {
        log_helper() << "PackageSetup failed";
        return fail("");
    }
    log_helper() << "PackageSetup returned: " << PyLong_AsLong(result.get());
    PyErr_Clear();
    *output = end_capture_output();
    return true;
}
