find_package(Qt6 REQUIRED COMPONENTS Test)
set_target_properties(${QV_TARGET} PROPERTIES AUTOMOC ON)
target_link_libraries(${QV_TARGET} PRIVATE Qt6::Test)
