// What a template says, what it is refused for, and how it is filled.
#include <QApplication>
#include <QDialog>
#include <QTimer>

#include "base/disk_file.h"
#include "reports/report_desk.h"
#include "reports/template/query_text.h"
#include "support/paths.h"

namespace {

using Template = TReportDesk;

TEST_F(Template, FieldsGiveTheirTexts) {
    params.Set(u"Date1"_s, TReportMoment{InJanuary(10, 8, 5)});
    params.Set(u"Имя"_s, u"<b>[x]</b> & Co"_s);
    params.Set(u"Null"_s, {});
    const std::pair<QStringView, QStringView> cases[] = {
        {u"с  [DATE1|dd.mm.yy hh:nn]\n до", u"с 10.01.05 08:05 до"},
        {u"[имя]", u"<b>[x]</b> & Co"},
        {u"[[1] ['it''s ]|'] [-2.5|0.00] ([Null|0.0])", u"[1] it's ]| -2.50 ()"},
        {u"['2005-01-10 12:30:00'|hh:nn] ['2005-01-10'|dd.mm] ['7'|0.0] ['нет'|0.0]", u"12:30 10.01 7.0 нет"},
        {u" a <b>b</b> <br/> c ", u"a b\nc"},
        {u"[HRS(7.75)] [MNS(7.75)] [mns(7.999)] [HRS(-1.5)] [MNS(-1.5)] [MNS(0.375)]", u"7 45 60 -1 -30 22"},
        {u"[ENCODETIME(25, 0, 0)|0.000] [ENCODETIME(HRS(7.75), MNS(7.75), 9)|hh:nn:ss]", u"1.042 07:45:09"},
        {u"[ENCODEDATE(2004, 2, 29)|dd.mm.yyyy] [COMPANYNAME]", u"29.02.2004 ЗАО НПФ \"Вельтарна\""},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(BodyText(u"<body><p>"_s + text.toString() + u"</p></body>"_s), expected);
}

TEST_F(Template, AFaultIsToldWithLineAndReason) {
    const std::pair<QStringView, QStringView> cases[] = {
        {u"<body>\n<img src='/etc/passwd'/></body>", u"строка 2 шаблона: элемент <img>"},
        {u"<body>\n\n<p style='x'/></body>", u"строка 3 шаблона: у элемента <p> нет атрибута style"},
        {u"<body>\n<p></body>", u"строка 2 шаблона: "},
        {u"<body><p>a\nb\n[V\n</p></body>", u"строка 3 шаблона: поле не закрыто"},
        {u"<body><p>a\n[Nobody]\n</p></body>", u"строка 2 шаблона: неизвестное имя Nobody"},
        {u"<body>[GETID(1)]</body>", u"неизвестная функция GETID"},
        {u"<body>[HRS(1, 2, 3, 4)]</body>", u"больше трех аргументов"},
        {u"<body>[ENCODEDATE(2005, 2, 29)]</body>", u"нет такой даты"},
        {u"<body><rows data='q'/></body>", u"нет запроса с именем q"},
        {u"<body><table widths='1 1'><tr><td/><td span='2'/></tr></table></body>", u"больше ячеек"},
        {u"<body><table widths='1 0'/></body>", u"атрибута widths"},
        {u"<body/>\n<query name='q'>SELECT * FROM MISSING</query>\n<body><rows data='q'/></body>",
         u"строка 2 шаблона: no such table"},
    };
    for (const auto& [text, expected] : cases) {
        const QString failure = FailureOf([&] { BodyText(text.toString()); });
        EXPECT_TRUE(failure.contains(expected)) << text << ": " << failure;
    }
    const auto refusal = [&](const QByteArray& bytes) { return FailureOf([&] { report.LoadTemplate(bytes); }); };
    EXPECT_TRUE(refusal("<!DOCTYPE report [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><report/>").contains(u"DTD"));
    EXPECT_TRUE(refusal("\x19\0\0\0\xFF\xFF"_ba).contains(u"прежнего генератора"));
    EXPECT_TRUE(refusal("<report><body>" + "<b>"_ba.repeated(100'000)).contains(u"вложенных"));
    EXPECT_EQ(FailureOf([&] { report.Prepare(); }), u"шаблон не загружен");  // and not the one before
}

TEST(QueryText, OnlyReadsAndBindsItsValues) {
    const TQueryText query =
        ReadQueryText(u"-- it's :x\nselect ':a', \"into\", t::date /* ? */ from L where t>:Date1 and :Д2;");
    EXPECT_EQ(query.Sql, u"select ':a', \"into\", t::date   from L where t>? and ?");
    EXPECT_EQ(query.Names, QStringList({u"Date1"_s, u"Д2"_s}));
    for (const QStringView text :
         {u"", u"VACUUM INTO 'x'", u"ATTACH 'x' AS y", u"/* SELECT */ DROP TABLE L", u"SELECT 1; COMMIT", u"SELECT ?",
          u"SELECT E'\\''; DROP TABLE L; --'", u"WITH x AS (SELECT 1) DELETE FROM L", u"SELECT * INTO M FROM L",
          u"SELECT gen_id(G, 1) FROM L", u"SELECT NEXT /**/ VALUE FOR G FROM L",
          u"SELECT q'{'}', NEXT/**/VALUE FOR G, q'{'}' FROM L"})
        EXPECT_THROW(ReadQueryText(text), EError) << text;
    EXPECT_NO_THROW(ReadQueryText(u"SELECT OXYGEN_ID, NEXTVALUE FROM L FETCH NEXT 5 ROWS ONLY"));
}

TEST_F(Template, ColumnsAnswerFirstAndInnerQueriesSeeOuterRows) {
    params.Set(u"Name"_s, u"x'; --"_s);
    EXPECT_EQ(BodyText(uR"(<query name="mills">SELECT 1 AS N, :Name AS NAME UNION SELECT 2, 'two'</query>
                           <query name="loads">SELECT :N * 10 AS N</query>
                           <body><rows data="mills"><h3>[N] [Name]</h3>
                             <table widths="1 1"><rows data="loads"><tr><td>[N]</td><td>[Name]</td></tr></rows></table>
                           </rows>[Name]</body>)"_s),
              u"1 x'; --/10|x'; --/2 two/20|two/x'; --");
}

TEST_F(Template, RowsWithinRowsHaveOneLimit) {
    const QString rows =
        u"WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE 400 > I) SELECT I FROM N"_s;
    const QString text = Format(
        u"<query name='a'>%s</query><query name='b'>%s</query>"
        u"<body><rows data='a'><rows data='b'><p>x</p></rows></rows></body>",
        rows, rows);
    EXPECT_TRUE(FailureOf([&] { BodyText(text); }).contains(u"больше 100000 строк"));
}

TEST_F(Template, AQueryGoesToItsDatabaseWithMomentsAsTexts) {
    TReportQuery asked;
    const TReportQueryScope scripted([&](const TReportQuery& query) {
        asked = query;
        std::promise<TReportRows> rows;
        rows.set_value({{u"T"_s}, {{QDateTime({2005, 3, 27}, {2, 30}, Qt::UTC)}}});  // an hour that Moscow skipped
        return rows.get_future();
    });
    params.Set(u"Date1"_s, TReportMoment{InJanuary(10, 8)});
    EXPECT_EQ(BodyText(u"<query name='q' db='system'>SELECT :Date1</query>"
                       u"<body><rows data='q'><p>[T|dd.mm hh:nn]</p></rows></body>"_s),
              u"27.03 02:30");
    EXPECT_EQ(asked.Database, rdSystem);
    EXPECT_EQ(asked.Values, QVariantList{u"2005-01-10 08:00:00"_s});
}

TEST(ReportValue, IsWhatTheDriversMean) {
    EXPECT_EQ(ValueFromSql(12'345'678'901ULL), TReportValue(12'345'678'901LL)) << "PostgreSQL's BIGINT and COUNT";
    EXPECT_EQ(ValueFromSql(u" да  "_s), TReportValue(u" да"_s)) << "a CHAR column";
}

TEST_F(Template, AnEmptyReportIsMadeOnlyWhenThatIsWanted) {
    const QString text = u"<query name='q'>SELECT 1 WHERE 0</query><body>Итог<rows data='q'><p/></rows></body>"_s;
    EXPECT_EQ(BodyText(text), u"nothing");
    report.PrintIfEmpty = true;
    EXPECT_EQ(BodyText(text), u"Итог");
}

TEST_F(Template, GetIntervalSetsTheProgramsVariables) {
    for (const bool isConfirmed : {true, false}) {
        QTimer operatorsHand;
        operatorsHand.callOnTimeout([&] {
            if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
                isConfirmed ? dialog->accept() : dialog->reject();
        });
        operatorsHand.start(0);
        report.ShowProgress = false;
        const QStringList days =
            BodyText(u"<body>[GETINTERVAL('D1', 'D2')][GETVARIABLE('d1')|0.000000] [D2|0.000000]</body>"_s).split(u' ');
        EXPECT_NEAR(days[1].toDouble() - days[0].toDouble(), isConfirmed ? 1 : 0, 1e-5);
        EXPECT_NEAR(days[1].toDouble(), Now(), 0.01);
    }
}

TEST_F(Template, TheExampleOfTheGuideRuns) {
    const QString database = folder.filePath(u"log.sqlite"_s);
    const QString rows = u"SELECT '2005-01-10 09:00:00' AS T, 1.5 AS V UNION SELECT '2005-01-10 20:00:00', 7"_s;
    RunOnSqlite(database, {.Sql = u"CREATE TABLE LOG AS "_s + rows, .Values = {}}, false);
    const TReportQueryScope onFile(SqliteReportService(database));
    params.Set(u"Date1"_s, TReportMoment{InJanuary(10, 8)});
    params.Set(u"Date2"_s, TReportMoment{InJanuary(10, 20)});
    const QString guide = QString::fromUtf8(ReadWholeFile(SourcePath(u"docs/reports.md"_s)));
    report.LoadTemplate(guide.section(u"```xml"_s, 1).section(u"```"_s, 0, 0).toUtf8());
    EXPECT_EQ(RowsText(report.Prepare()->Filled->Body),
              u"Смена с 10.01.05 08:00 по 10.01.05 20:00/Время|Расход, т/09:00|1.50/Всего|1.50");
}

}  // namespace
