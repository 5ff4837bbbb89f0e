// A test program finds the sources and the program's data from whatever folder it was started, by ctest or by hand, and
// opens no windows unless it is told to. The screen that it has instead is that of an office.
#include <QByteArray>

#include <filesystem>

namespace {

[[maybe_unused]] const bool isSet = [] {
    for (const auto& [name, usual] : {std::pair("QV_SOURCE_DIR", QV_SOURCES),
                                      {"QT_QPA_PLATFORM", "offscreen:configfile=" QV_SOURCES "/tests/screen.json"},
                                      {"RES_OPTIONS", "timeout:1 attempts:1"}}) // a name server may be silent
        if (!qEnvironmentVariableIsSet(name))
            qputenv(name, usual);
    std::filesystem::current_path(QV_PROGRAMS);
    return true;
}();

} // namespace
