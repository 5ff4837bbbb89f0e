// Waiting for the disk was most of what tests with files did. The libraries call these instead of the system's; a test
// of what a power cut leaves has its own.
#ifdef __linux__

extern "C" [[gnu::weak]] int fsync(int)
{
    return 0;
}

extern "C" [[gnu::weak]] int fdatasync(int)
{
    return 0;
}

#endif
