/*
 * Adds the same 5000 texts to one pool from eight threads and expects equal entries in the same
 * order. Each thread writes to its own list, so the pool is all they share.
 */
#include "core/database/textpool.h"

#include <gtest/gtest.h>
#include <string>
#include <thread>
#include <vector>

TEST(TextPool, EqualTextsOfManyThreadsAreOne)
{
    qv::TextPool pool;
    constexpr int Texts = 5000;
    std::vector<std::vector<qv::PooledText>> found(8);
    std::vector<std::thread> threads;
    for (auto& list : found)
        threads.emplace_back([&pool, &list] {
            for (int i = 0; i < Texts; ++i)
                list.push_back(pool.Add(std::string(static_cast<std::size_t>(i), 'x')));
        });
    for (std::thread& thread : threads)
        thread.join();
    for (const auto& list : found)
        EXPECT_TRUE(list == found[0]);
    // Text i has i letters, so its length identifies it.
    for (std::size_t i = 0; i < Texts; ++i)
        ASSERT_EQ(found[0][i].View().size(), i);
    EXPECT_TRUE(pool.Add("").IsEmpty());
    EXPECT_EQ(pool.Add("xxx"), found[0][3]);
}
