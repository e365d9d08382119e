#include "FuzzedFeed.h"

#include "Printing.h"

#include <QDir>

#include <gtest/gtest.h>

/// Feeds and damaged ones, among them all that once brought a decoder down.
TEST(Fuzz, decodersSurviveTheCorpus)
{
    const QDir corpus(QStringLiteral(CORPUS_FOLDER));
    const QStringList names = corpus.entryList(QDir::Files);
    ASSERT_GT(names.size(), 5);
    for (const QString &name : names) {
        SCOPED_TRACE(name.toStdString());
        QFile file(corpus.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(decodeFeed(file.readAll()), QStringList());
    }
}
