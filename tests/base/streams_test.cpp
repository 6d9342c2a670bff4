#include "base/streams.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(Streams, NothingThatIsOpenedLaterGetsTheLog) {
    const auto startWithout = [](std::initializer_list<int> streams) {
        for (const int stream : streams) close(stream);
        OpenMissingStreams();
        _exit(open("/dev/null", O_RDONLY) > STDERR_FILENO ? 0 : 1);
    };
    EXPECT_EXIT(startWithout({STDERR_FILENO}), testing::ExitedWithCode(0), "");
    EXPECT_EXIT(startWithout({STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}), testing::ExitedWithCode(0), "");
}
