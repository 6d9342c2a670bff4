#include "blocks/architecture/platform.h"

#include "base/log.h"

TTypeDesc TIPodd::Describe() {
    return {{fkService, 23},
            fbLowerOnly,
            {F<&TIPodd::Odd>(u"Odd"_s, u"IP-адрес нечётный"_s, dtComputed),
             F<&TIPodd::Even>(u"Even"_s, u"IP-адрес чётный"_s, dtComputed),
             F<&TIPodd::OddName>(u"OddName"_s, u"Имя для главного контроллера"_s, dtEditor),
             F<&TIPodd::EvenName>(u"EvenName"_s, u"Имя для вспомогательного контроллера"_s, dtEditor)},
            {R<&TIPodd::MyDataLink>(rkFB, u"MyDataLink"_s, u"Наша область DataLink"_s, acOptional).Target(grDataLinks),
             R<&TIPodd::PartnerDataLink>(rkFB, u"PartnerDataLink"_s, u"Область DataLink партнёра"_s, acOptional)
                 .Target(grDataLinks)}};
}

void TIPodd::Start() {
    if (HasFlag(fbLowerOnly)) return;
    ShowEngineMessage(Odd ? u"TIPodd.InitRefsPtr Odd"_s : u"TIPodd.InitRefsPtr Even"_s);
    const auto rename = [](TFBDataLink* link, int n, const QString& linkName) {
        if (!link) return;
        link->LinkName = linkName;
        ShowEngineMessage(Format(u"TIPodd.InitRefsPtr DLink%d=%s", n, linkName));
        link->InitRefs();
    };
    rename(MyDataLink, 1, Odd ? OddName : EvenName);
    rename(PartnerDataLink, 2, Odd ? EvenName : OddName);
}

void TIPodd::BeforeSaveFields(TByteWriter&, quint32) {
    constexpr int longestName = 8;
    OddName.truncate(longestName);
    EvenName.truncate(longestName);
}

TTypeDesc TFBIs7188::Describe() {
    return {{fkService, 24},
            fbLowerOnly,
            {F<&TFBIs7188::Is7188>(u"Is7188"_s, u"Выполняется на 7188"_s, dtComputed),
             F<&TFBIs7188::Is8000>(u"Is8000"_s, u"Выполняется на 8000"_s, dtComputed)}};
}
