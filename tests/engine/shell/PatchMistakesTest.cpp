#include "Product.h"

using namespace testing;

TEST_F (Product, EachMistakeInAPatchIsToldInItsOwnWords)
{
    write ("samples/There.wav", "");
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument",
        "fx":[{"path":"@Gain","uid":"Misplaced"}],
        "fxs":[{"path":"@Phasr","uid":"Phaser"},
               {"path":"@Gain","uid":"Gain","parameters":[1,0,0,1,0,0.5,0.5]}],
        "mods":[{"path":"lLFO","uid":"Wobble","links":[{"uid":"Gian","p":5},{"uid":"Gain","p":5}]},
                {"path":"nQMod","uid":"Follow","qmodSourcePlugin":"Nobody"}],
        "layers":[{"path":"@VtoLayer","uid":"Keys","oscs":[{"path":"@Sampler","uid":"One","sample":"There.wav"},
                                                           {"path":"@Sampler","uid":"Two","sample":"Their.wav"}]}]})");
    open();
    EXPECT_THAT (alerts.shown,
                 UnorderedElementsAre (HasSubstr (R"("Misplaced" (@Gain) cannot stand in "fx")"),
                                       HasSubstr (R"(there is no type "@Phasr")"),
                                       HasSubstr (R"("Gain" has 6 parameters, not 7)"),
                                       HasSubstr (R"("Wobble": "links" names "Gian", which is not there)"),
                                       HasSubstr (R"("Follow": "qmodSourcePlugin" names "Nobody", which is not there)"),
                                       HasSubstr (R"("Two": there is no file "Their.wav")")));
}
