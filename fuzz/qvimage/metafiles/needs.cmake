target_link_libraries(${QV_TARGET} PRIVATE Qt6::Gui)
