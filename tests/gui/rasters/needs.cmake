find_package(Qt6 REQUIRED COMPONENTS Test)
target_link_libraries(${QV_TARGET} PRIVATE Qt6::Test)
target_include_directories(${QV_TARGET} PRIVATE ${PROJECT_SOURCE_DIR}/tests/qvimage/data)
