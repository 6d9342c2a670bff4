// The place of a test on real lines: its own settings, terminal name and part of the loopback network.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <QRandomGenerator>
#include <QTemporaryDir>

#include "base/folders.h"
#include "base/socket.h"
#include "ports/line_plant.h"
#include "ports/port_settings.h"

class RealLines : public testing::Test {
protected:
    RealLines() {
        SetSettingsFolder(folder.path());
        PortSettings().SetStr(u"COM5", terminal);
        PortSettings().SetStr(u"MemoryPrefix", Format(u"test%d-", getpid()));
    }
    ~RealLines() override { SetSettingsFolder(settingsBefore); }

    // A part of the loopback network that this test has to itself, so that fixed port numbers are free.
    QString Host(int n) const { return Format(u"127.%d.%d.%d", 1 + network / 256, network % 256, n); }
    TNetAddress At(int host, int port) const { return *TNetAddress::Parse(Host(host), port); }
    static QString Pty(const QString& link) { return u"pty,raw,echo=0,link="_s + link; }

    const QString settingsBefore = SettingsFolder();
    const QTemporaryDir folder;
    const QString terminal = folder.filePath(u"COM5"_s);
    const int network = QRandomGenerator::global()->bounded(60000);
};
