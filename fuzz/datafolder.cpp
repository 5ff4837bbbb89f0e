// Fuzz targets find the program's data from whatever folder they are started in.
#include <QByteArray>

namespace {

[[maybe_unused]] const bool isSet = qEnvironmentVariableIsSet("QV_DATA_DIR") || qputenv("QV_DATA_DIR", QV_DATA);

} // namespace
