# The networks of the tests, and the solver that the adjustment is measured against.
target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvcommon/survey)
target_link_libraries(${QV_TARGET} PRIVATE Eigen3::Eigen)
