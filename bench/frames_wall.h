// The wall of frames_demo: rows of elements, each in several states, on a plant that is made up for them.
#pragma once

#include "frames/pictures/image_storage.h"
#include "frames/pictures/metafile.h"
#include "frames/stage.h"

struct TState {
    QString Caption;
    QString Values;  // "Mode=7 SSF=1"
};

inline const std::vector<TState> unitStates = {
    {u"стоит"_s, u"Mode=7"_s},
    {u"работает"_s, u"Mode=7 SSF=1 State=2"_s},
    {u"пускается"_s, u"Mode=7 GS=1 State=1"_s},
    {u"останавлив."_s, u"Mode=7 SSF=1 GS=1 State=3"_s},
    {u"неисправен"_s, u"Mode=0"_s},
    {u"местный"_s, u"Mode=1 SSF=1 State=2"_s},
    {u"авария"_s, u"Mode=3 AlarmNo=1"_s},
    {u"авария, раб."_s, u"Mode=3 SSF=1 State=2 AlarmNo=1"_s},
    {u"преодоление"_s, u"Mode=4 SSF=1 State=2"_s},
    {u"блокировка"_s, u"Mode=5"_s},
    {u"ручной"_s, u"Mode=6 SSF=1 State=2"_s},
};

class TWall {
public:
    explicit TWall(TFakePlant& plant) : plant(plant) {}

    // A line of one element in several states; "@" in its properties stands for the name of the block.
    void Row(const QString& title, const QString& element, QSize size, const std::vector<TState>& states) {
        int x = 130;
        Label(6, y + 2, title, true);
        for (const TState& state : states) {
            const QString block = u"Стена.Ряд.Б%1"_s.arg(++blocks);
            plant.Blocks[blocks] = {
                .Name = block, .Commands = {u"Пуск"_s, u"Стоп"_s}, .Unit = u"т/ч"_s, .Type = {16, 3}};
            plant.Set(block + u".Command"_s, 0, fdtLong);
            plant.Set(block + u".MenuMask"_s, 1, fdtWord);
            for (const QString& value : state.Values.split(u' ', Qt::SkipEmptyParts)) {
                const QString text = value.section(u'=', 1), path = block + u'.' + value.section(u'=', 0, 0);
                if (text.startsWith(u'\''))
                    plant.Set(path, text.mid(1));
                else
                    plant.Set(path, text.toDouble(),
                              text.contains(u'.') ? fdtFloat
                              : text.toInt() > 1  ? fdtByte
                                                  : fdtBool);
            }
            QString properties = element;
            properties.replace(u'@', block);
            objects += u"object E%1: %2 Left = %3 Top = %4 Width = %5 Height = %6 end\n"_s.arg(blocks).arg(
                properties, QString::number(x), QString::number(y), QString::number(size.width()),
                QString::number(size.height()));
            Label(x, y + size.height() + 1, state.Caption, false);
            x += std::max(size.width() + 10, 70);
        }
        width = std::max(width, x);
        y += size.height() + 20;
    }

    void Object(const QString& text) { objects += text + u'\n'; }  // one that the elements refer to

    // Pictures that the frame itself holds, made from those of the folder Lib.
    void Pictures(const QString& name, std::initializer_list<std::pair<QString, QString>> files) {
        objects += u"object "_s + name + u": TEMFPictureList Pix = <"_s;
        for (const auto& [picture, file] : files)
            if (const TImgStorage::TPicture found = ImageStorage.GetImage(file))
                objects += u"item PicName = '%1' Picture.Data = {%2} end "_s.arg(
                    picture, QString::fromLatin1(found->Stored().toHex()));
        objects += u"> end\n"_s;
    }

    std::unique_ptr<TFrame> Frame() {
        auto frame = New<TFrame>();
        const QString text =
            u"object Wall: TForm_TechKadr Caption = 'Все элементы' RefreshInterval = 500 ClientWidth = %1 "
            "ClientHeight = %2\n%3end"_s.arg(width)
                .arg(y)
                .arg(objects);
        ReadTree(*frame, ReadTextForm(To1251(text)));
        return frame;
    }

private:
    void Label(int x, int top, const QString& text, bool isTitle) {
        objects += u"object TLabel Left = %1 Top = %2 Caption = '%3' Font.Height = %4 %5 end\n"_s.arg(x).arg(top).arg(
            text, isTitle ? u"-12"_s : u"-9"_s, isTitle ? u"Font.Style = [fsBold]"_s : u"Font.Color = clGray"_s);
    }

    TFakePlant& plant;
    QString objects;
    int blocks = 0, y = 8, width = 0;
};
