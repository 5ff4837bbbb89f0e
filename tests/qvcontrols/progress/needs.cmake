qv_moc(${QV_TARGET})
