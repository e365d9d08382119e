#pragma once

#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SessionStore.h"
#include "TemporaryDataFolder.h"
#include "TextLiterals.h"

#include <QDir>

#include <gtest/gtest.h>

/// A store in folders of its own; what the user was told is kept.
class StoreTest : public testing::Test
{
protected:
    void SetUp() override
    {
        DatabaseFolder = DataFolder + u"Sessions/"_qs;
        QDir().mkpath(DatabaseFolder);
        host().message = [this](const QString &text) { m_messages.append(text); };
    }
    void TearDown() override
    {
        CloseSessionDatabase();
        ResetModel();
        host() = {};
    }

    TemporaryDataFolder m_dataFolder;
    QStringList m_messages;
};
