/*
 * Checks that a date given in UTC becomes its seconds since 1970, and that a date of 1899 and an
 * invalid one both become 0.
 */
#include "Framework/Core/TimeValue.h"

#include <QDateTime>

#include <gtest/gtest.h>

namespace vx {

TEST(TimeValue, HoldsTheSecondsOfADate)
{
    const QDateTime january(QDate(2024, 1, 31), QTime(12, 0), Qt::LocalTime);
    const TimeValue time = TimeValue::FromQDateTime(january.toUTC());
    EXPECT_EQ(time.seconds, january.toSecsSinceEpoch());
    EXPECT_EQ(time.Day(), 31);
    EXPECT_EQ(time.Month(), 1);
    EXPECT_EQ(time.Year(), 2024);
    EXPECT_TRUE(time.Minus(1).IsBefore(time));

    // Counted plainly, 1899 would give a negative number.
    EXPECT_EQ(TimeValue::FromQDateTime(QDateTime(QDate(1899, 6, 1), QTime(0, 0))).seconds, 0);
    EXPECT_EQ(TimeValue::FromQDateTime(QDateTime()).seconds, 0);
}

} // namespace vx
