// A system database of a test's own, in a temporary folder, and what the operator is told meanwhile.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "exchange/plant_settings.h"
#include "reports/database/data_clients.h"
#include "reports/database/firebird.h"
#include "reports/database/sql_worker.h"
#include "reports/database/system_tables.h"

struct TSystemDbTest : testing::Test {
    TSystemDbTest() {
        PrepareFirebirdEnvironment();
        SetSettingsFolder(folder.path());
        SystemDataClient.SetDbFileName(dbFile);
    }
    ~TSystemDbTest() override {
        SystemDataClient.SetDbFileName({});
        TechDataClient.Disconnect();
        PlantSettings = {};
    }

    static void Sql(const QString& text) { SystemDataClient.Change({{text}}); }
    static QStringList Column(const QString& select) {
        QStringList texts;
        for (const QVariantList& row : SystemDataClient.Select({select}).Rows) texts << row.first().toString();
        return texts;
    }

    QTemporaryDir folder;
    const QString dbFile = folder.filePath(u"систем'ная.fdb"_s);
    const TScoped<std::chrono::milliseconds> patience{SqlTimeLimit, std::chrono::minutes(1)};  // for a loaded machine

    QStringList asked, logged;
    TAnswer answer = anYes;
    const TAskScope ask{[this](TAskKind, const QString& text, int buttons) {
        asked += text;
        return buttons == anOk ? anOk : answer;
    }};
    const TLogScope log{[this](const QString& text, quint8 level) {
        if (level == llError) logged += text;
    }};
};
