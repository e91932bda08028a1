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

TEST_F (Product, MisspeltWordsInAPatchAreToldWithWhatWasMeant)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","parameter":[1],
        "fxs":[{"path":"@Gain","uid":"Gain","pluginSettings":{"centreGain":0,"comment":"soft"}},
               {"path":"@Gain","uid":"Twin"},{"path":"@Gain","uid":"Twin"},{"pth":"@Gain","uid":"Lost"}],
        "layers":[{"path":"@VtoLayer","uid":"Keys","mods":[{"path":"lLFO","uid":"Saw"}],
                                                   "oscs":[{"path":"@Saw","uid":"Saw"}]}],
        "mods":[{"path":"lLFO","uid":"Wobble","settings":{"minFreq":1},"link":[],
                 "links":[{"uid":"Gain","p":6},{"uid":"Gain","parameter":5}]}]})");
    open();
    EXPECT_THAT (alerts.shown,
                 UnorderedElementsAre (HasSubstr (R"("Instrument": "parameter" should probably be "parameters")"),
                                       HasSubstr (R"("Gain": "centreGain" should probably be "centerGain")"),
                                       HasSubstr (R"("Lost" lacks its "path")"),
                                       HasSubstr (R"(two plug-ins have the uid "Twin")"),
                                       HasSubstr (R"(two plug-ins have the uid "Saw")"),
                                       HasSubstr (R"("Wobble": "settings" should probably be "pluginSettings")"),
                                       HasSubstr (R"("Wobble": "link" should probably be "links")"),
                                       HasSubstr (R"("Wobble": a link lacks its "p")"),
                                       HasSubstr (R"("Wobble": "links" names parameter 6 of "Gain", which has 6)")));
}

TEST_F (Product, AHostParameterThatLeadsNowhereIsTold)
{
    open (R"([{"n":"Level","m":{"t":"Gain","p":77}},{"n":"Low","m":{"t":"Gain","p":-2147483648},"st":-2147483648},
              {"n":"Tone","m":{"t":"OfAnotherPatch","p":3}}])");
    EXPECT_EQ (plugin->getParameterValueFromText (1, "50"), 0.5f);
    EXPECT_THAT (alerts.shown, UnorderedElementsAre (HasSubstr (R"("Level" names parameter 77 of "Gain", which has 6)"),
                                                     HasSubstr (R"("Low" names parameter -1 of "Gain")")));
}
