find_package(Qt6 REQUIRED COMPONENTS Test)
target_link_libraries(${QV_TARGET} PRIVATE Qt6::Test)
