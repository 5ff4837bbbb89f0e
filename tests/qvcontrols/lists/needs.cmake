find_package(Qt6 REQUIRED COMPONENTS Test)
qv_moc(${QV_TARGET})
target_link_libraries(${QV_TARGET} PRIVATE Qt6::Test)
