/*
 * Checks file exceptions, their texts and their disposal. Exceptions are thrown as pointers, so
 * whoever catches one has to call Discard when done with it.
 */
#include "Framework/Core/Exception.h"

#include <gtest/gtest.h>

namespace vx {

TEST(Exception, FileFailuresCarryCauseAndName)
{
    // Numbers without a cause of their own, here 1000 and 0, end as Generic.
    const struct
    {
        int32_t osError;
        FileCause cause;
    } cases[] = {{32, FileCause::SharingViolation},
                 {183, FileCause::AccessDenied},
                 {39, FileCause::DiskFull},
                 {1000, FileCause::Generic},
                 {0, FileCause::Generic}};
    for (const auto& [osError, cause] : cases) {
        try {
            ThrowFileException(osError, "score.enf");
        }
        catch (CException* exception) {
            const auto* failure = DynamicDowncast<CFileException>(exception);
            ASSERT_NE(failure, nullptr);
            EXPECT_EQ(failure->cause, cause) << osError;
            EXPECT_EQ(failure->fileName, "score.enf");
            exception->Discard();
        }
    }
}

TEST(Exception, TellsWhatWentWrong)
{
    CFileException failure;
    failure.cause = FileCause::FileNotFound;
    CString text;
    uint32_t helpContext = 0;
    EXPECT_TRUE(failure.ErrorText(text, &helpContext));
    EXPECT_EQ(text, "File was not found");
    EXPECT_EQ(helpContext, 61858u);

    // An exception with no text returns false and still clears what the last call left in both
    // outputs.
    EXPECT_FALSE(CUserException().ErrorText(text, &helpContext));
    EXPECT_EQ(text, "");
    EXPECT_EQ(helpContext, 0u);
}

TEST(Exception, DiscardLeavesOneThatWasNotMadeForThrowing)
{
    CFileException record;
    // The record lives on the stack, so Discard must not delete it, which this flag prevents.
    record.autoDelete = false;
    record.fileName = "kept";
    record.Discard();
    EXPECT_EQ(record.fileName, "kept");
}

} // namespace vx
