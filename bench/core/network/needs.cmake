# The networks of the tests of the computation.
target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/survey)
