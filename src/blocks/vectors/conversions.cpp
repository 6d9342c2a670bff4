#include "blocks/vectors/conversions.h"

TVectorDesc TFBInvE::Describe() {
    using T = TInverted;
    return {{fkVector, 9},
            fbLink,
            rkBool,
            u"Инвертируемый вход"_s,
            {E<&T::Result>(u"INV_"_s, u"Инверсия от "_s, dtStatus)}};
}

TVectorDesc TFBI2W::Describe() {
    using T = TAsWord;
    return {
        {fkVector, 25}, fbLink, rkInt, u"Преобразуемое целое"_s, {E<&T::Word>(u"Word_"_s, u"Word от "_s, dtStatus)}};
}

TVectorDesc TFBW2I::Describe() {
    using T = TAsInt;
    return {
        {fkVector, 26}, fbLink, rkWord, u"Преобразуемое слово"_s, {E<&T::Int>(u"Int_"_s, u"Integer от "_s, dtStatus)}};
}
