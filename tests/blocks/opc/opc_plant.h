// The text of OPC blocks for a TLinePlant.
#pragma once

#include "blocks/opc/opc_blocks.h"
#include "blocks/opc/stand_in_server.h"
#include "ports/line_plant.h"

inline QString OPCServerText(const QString& name, const QString& host = u"."_s) {
    return Format(
        u"\n    %0:s : 14/27\n      .ServerName = \"%0:s.OPC\"\n      .HostName = \"%1:s\"\n      .ConnectTimeout = "
        u"100",
        name, host);
}

// A tag is written "Name Kind Access", with commas between; its item has the field's name. The access is read, command,
// data or both.
inline QString OPCGroupText(const QString& name, int type, const QString& tags, const QString& server = u"Works"_s) {
    const std::map<QString, TDataType> access = {
        {u"read"_s, dtStatusSU}, {u"command"_s, dtCommandSU}, {u"data"_s, dtSetPointSU}, {u"both"_s, dtWorkSetPoint}};
    QString text = Format(u"\n    %s : 18/%d\n      >OPCparam = A.%s", name, type, server);
    text += u"\n      .RefreshRate = 10\n      .WriteTimeout = 200\n      .RefreshTimeout = 0";
    for (const QString& tag : tags.split(u", "_s)) {
        const QStringList words = tag.split(u' ');
        text += Format(u"\n      @field %0:s %1:s %2:s\n      @tag %0:s \"%0:s\"", words[0], words[1],
                       QString::fromUtf16(DataTypeNames[access.at(words[2])]));
    }
    return text;
}
