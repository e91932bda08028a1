#include "Product.h"
#include "tools/support/SampleBytes.h"

using namespace testing;

TEST_F (Product, EachMistakeInAPatchIsToldInItsOwnWords)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument",
        "fx":[{"path":"@Gain","uid":"Misplaced"}],
        "fxs":[{"path":"@Phasr","uid":"Phaser"},
               {"path":"@Gain","uid":"Gain","parameters":[1,0,0,1,0,0.5,0.5]},
               {"path":"@ParallelChain","uid":"Group","fxs":[{"path":"@Gain","uid":"Inside"}]},
               {"path":"@Crossover2","uid":"Bands","hi":{"fxs":[],"mods":[]}}],
        "mods":[{"path":"lLFO","uid":"Wobble","links":[{"uid":"Gian","p":5},{"uid":"Gain","p":5}]},
                {"path":"nQMod","uid":"Follow","qmodSourcePlugin":"Nobody"}],
        "layers":[{"path":"@VtoLayer","oscs":[]},
                  {"path":"@VtoLayer","uid":"Keys","mainEnv":"Wobble","oscs":{"path":"@Saw","uid":"Saw"}}]})");
    open();
    EXPECT_THAT (
        alerts.shown,
        UnorderedElementsAre (
            HasSubstr (R"("Misplaced" (@Gain) cannot stand in "fx")"), HasSubstr (R"(there is no type "@Phasr")"),
            HasSubstr (R"("Gain" has 6 parameters, not 7)"),
            HasSubstr (R"("Wobble": "links" names "Gian", which is not there)"),
            HasSubstr (R"("Follow": "qmodSourcePlugin" names "Nobody", which is not there)"),
            HasSubstr (R"("Group" lacks its "mods")"), HasSubstr (R"("Bands": "hi" lacks its "uid")"),
            HasSubstr (R"(@VtoLayer in "layers" lacks its "uid")"),
            HasSubstr (R"("Keys": "oscs" takes a list in "[ ]")"),
            HasSubstr (
                R"("Keys": "mainEnv" joins a layer to one of its "mods" that runs for each note, not to "Wobble")")));
}

TEST_F (Product, MisspeltWordsInAPatchAreToldWithWhatWasMeant)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","parameter":[1],
        "fxs":[{"path":"@Gain","uid":"Gain","pluginSettings":{"centreGain":0,"comment":"soft"}},
               {"path":"@Gain","uid":"Twin"},{"path":"@Gain","uid":"Twin"},{"pth":"@Gain","uid":"Lost"},
               {"path":"@Convolver","uid":"Hall","params":[1],"file":"Hall.wav"}],
        "layers":[{"path":"@VtoLayer","uid":"Keys","mainEnvelope":"Saw","mods":[{"path":"lLFO","uid":"Saw"}],
                   "oscs":[{"path":"@Saw","uid":"Saw"},{"path":"@Sampler","uid":"Kick","file":"Kick.wav"}]}],
        "mods":[{"path":"lLFO","uid":"Wobble","settings":{"minFreq":1},"link":[],
                 "links":[{"uid":"Gain","p":6},{"uid":"Gain","parameter":5},
                          {"uid":"Gain","p":5,"amount":0.5,"depth":1,"comment":"slow"}]}]})");
    open();
    EXPECT_THAT (alerts.shown,
                 UnorderedElementsAre (HasSubstr (R"("Instrument": "parameter" should probably be "parameters")"),
                                       HasSubstr (R"("Gain": "centreGain" should probably be "centerGain")"),
                                       HasSubstr (R"("Lost" lacks its "path")"),
                                       HasSubstr (R"(two plug-ins have the uid "Twin")"),
                                       HasSubstr (R"("Hall": "params" should probably be "parameters")"),
                                       HasSubstr (R"("Hall": "file" should probably be "impulse1")"),
                                       HasSubstr (R"("Keys": "mainEnvelope" should probably be "mainEnv")"),
                                       HasSubstr (R"("Kick": "file" should probably be "sample")"),
                                       HasSubstr (R"(two plug-ins have the uid "Saw")"),
                                       HasSubstr (R"("Wobble": "settings" should probably be "pluginSettings")"),
                                       HasSubstr (R"("Wobble": "link" should probably be "links")"),
                                       HasSubstr (R"("Wobble": a link lacks its "p")"),
                                       HasSubstr (R"("Wobble": "amount" should probably be "k")"),
                                       HasSubstr (R"("Wobble": a link has no "depth")"),
                                       HasSubstr (R"("Wobble": "links" names parameter 6 of "Gain", which has 6)")));
}

TEST_F (Product, ValuesThatAPatchGivesInVainAreTold)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","parameters":[-0.1],
        "fxs":[{"path":"@Gain","uid":"Gain","processingLevel":"0","parameters":[true,"-",0,1,0,440]},
               {"path":"@Gain","uid":"Named","parameters":{"Gain":0.5}}],
        "mods":[{"path":"lLFO","uid":"Wobble","minFreq":1,"pluginSettings":{"maxFreq":"20","links":[]},
                 "links":[{"uid":"Gain","p":5,"k":"0.5"},{"p":5}]}]})");
    open();
    EXPECT_THAT (
        alerts.shown,
        UnorderedElementsAre (
            HasSubstr (R"("Instrument": parameter 0 ("Level") takes 0 to 1, or "-" for its default, not -0.1)"),
            HasSubstr (R"("Gain": "processingLevel" takes a number, not "0")"),
            HasSubstr (R"("Gain": parameter 0 ("Bypass") takes 0 to 1, or "-" for its default, not true)"),
            HasSubstr (R"("Gain": parameter 5 ("Gain") takes 0 to 1, or "-" for its default, not 440)"),
            HasSubstr (R"("Named": "parameters" takes a list in "[ ]")"),
            HasSubstr (R"("Wobble": "minFreq" belongs in "pluginSettings")"),
            HasSubstr (R"("Wobble": "maxFreq" takes a number, not "20")"),
            HasSubstr (R"("Wobble": "k" takes a number, not "0.5")"), HasSubstr (R"("Wobble": a link lacks its "uid")"),
            HasSubstr (R"("Wobble": "links" belongs outside "pluginSettings")")));
}

TEST_F (Product, FilesThatATypeCannotPlayAreTold)
{
    auto const sound = wavOf ({ signals::noise (100) });
    write ("samples/There.wav", sound);
    write ("samples/Broken.wav", "RIFF");
    write ("samples/Short.vtos", "{}");
    write ("samples/Short.vtor", sound);
    write ("samples/Alone.vtos", "{}");
    write ("samples/Map.vtom", R"({"zones":[{"sample":"There.wav"},{"sample":"Their.wav"}]})");

    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument",
        "fxs":[{"path":"@Convolver","uid":"Hall","impulse1":"There.wav"},
               {"path":"@Convolver","uid":"Room","impulse1":"Their.wav"},
               {"path":"@CustomShaper","uid":"Bend","model":"Soft"}],
        "midiPlayers":[{"path":"@MidiSequencer","uid":"Song","midifile":"Song.mid"}],
        "layers":[{"path":"@VtoLayer","uid":"Keys","oscs":[
            {"path":"@Sampler","uid":"A","sample":"There.wav"},{"path":"@MSAMP","uid":"B","sample":"Short.vtos"},
            {"path":"@Sampler","uid":"C","sample":"Song.mp3"},{"path":"@Sampler","uid":"D","sample":"Broken.wav"},
            {"path":"@Sampler","uid":"E","sample":"Map.vtom"},{"path":"@MSAMP","uid":"F","sample":"There.wav"},
            {"path":"@MSAMP","uid":"G","sample":"Alone.vtos"},{"path":"@WTOSC","uid":"H","sample":"Short.vtos"}]}]})");
    open();
    EXPECT_THAT (
        alerts.shown,
        UnorderedElementsAre (
            HasSubstr (R"("Room": there is no file "Their.wav")"),
            HasSubstr (R"("Bend": there is no list of values "panelPresets/@CustomShaper/Soft.dat")"),
            HasSubstr (R"("Song": there is no MIDI file "Song.mid")"),
            HasSubstr (R"("C": "@Sampler" plays ".wav", ".flac", ".vtos" and ".vtom" files, not "Song.mp3")"),
            HasSubstr (R"("D": "Broken.wav" holds no sound that can be read)"),
            HasSubstr (R"("E": in "Map.vtom", there is no file "Their.wav")"),
            HasSubstr (R"("F": "@MSAMP" plays ".vtos" files, not "There.wav")"),
            HasSubstr (R"("G": "Alone.vtos" has to be a JSON object, with its sound beside it as ".vtor")"),
            HasSubstr (
                R"("H": "Short.vtos" has to hold 128 waves of 2048 frames in one channel, not 100 frames in 1)")));
}

TEST_F (Product, LinksThatNoNoteFeelsAreTold)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","layers":[
        {"path":"@VtoLayer","uid":"L","oscs":[{"path":"@Saw","uid":"Saw"}],
         "mods":[{"path":"nVel","uid":"V","processingLevel":0,
                  "links":[{"uid":"Saw","p":5},{"uid":"L","p":5},{"uid":"Once","p":5},{"uid":"Group","p":5},
                           {"uid":"InGroup","p":5},{"uid":"Other","p":5}]},
                 {"path":"lLFO","uid":"W","links":[{"uid":"Saw","p":5},{"uid":"L","p":5},{"uid":"Group","p":5},
                                                   {"uid":"Instrument","p":0}]}],
         "fxs":[{"path":"@Gain","uid":"Once"},
                {"path":"@ParallelChain","uid":"Group","processingLevel":0,"fxs":[{"path":"@Gain","uid":"InGroup"}],
                 "mods":[{"path":"lLFO","uid":"G","links":[{"uid":"Group","p":5},{"uid":"Once","p":5},
                                                           {"uid":"Saw","p":5}]}]}]},
        {"path":"@VtoLayer","uid":"M","oscs":[{"path":"@Saw","uid":"Other"}]}]})");
    open();
    EXPECT_THAT (alerts.shown, UnorderedElementsAre (
                                   HasSubstr (R"("V" runs for each note and cannot move "L", which runs once)"),
                                   HasSubstr (R"("V" runs for each note and cannot move "Once", which runs once)"),
                                   HasSubstr (R"("V" cannot move "Group" itself, only what is in it)"),
                                   HasSubstr (R"("W" cannot move "Instrument" itself, only what is in it)"),
                                   HasSubstr (R"("V" cannot move "Other", which runs for each note outside "L")"),
                                   HasSubstr (R"("G" cannot move "Saw", which runs for each note outside "Group")")));
}

TEST_F (Product, WhatTheEngineSavesOrOlderPatchesHoldIsNoMistake)
{
    write ("presets/Init.vtop", R"({"path":"@VtoInstrument","uid":"Instrument","pitchBendRange":2,
        "fxs":{"a":[{"path":"@Gain","uid":"Gain","numClone":1,"ncpp":3,"parameters":["-",0.5,""]},
                    {"path":"@XPANDF","uid":"Filter","pluginSettings":{"cutoffApproximation":true}},
                    {"path":"@RingMod","uid":"Ring","pluginSettings":{"_frequencySmoothingTimeMs":20}}]},
        "layers":[{"path":"@VtoLayer","uid":"Keys","numClones":1,
                   "oscs":[{"path":"@Saw","uid":"Saw","ncop":8,"pluginSettings":{"transposeRange":12}}]}],
        "mods":[{"path":"lLFO","uid":"Wobble","links":[{"d":"Gain","p":5,"b":true,"target":"its gain"}]}]})");
    open (R"({"c":{},"pg":["One","Two"],"pr":[],"p":[
        {"n":"Level","pg":0,"id":"a","fl":30,"min":"silent","m":{"t":"Gain","p":5},
         "sn":"Lvl","mi1":0,"mi2":9,"sf1":0.1,"sf2":0.2,"sf3":0.5,"si1":1,"si2":2,"di":3},
        {"n":"Level","pg":1,"d":-1,"m":{"t":["Gain"],"p":5}},
        {"n":"All","M":["behind"]},{"id":"behind","hidden":true,"m":{"t":"Gain","p":5}}]})");

    for (bool const asParameters : { false, true })
    {
        engine().project->savePresetsAsParameters = asParameters;
        write ("presets/Saved.vtop", engine().instrument->getState (false));
        engine().project->savePresetsAsParameters = false;
        engine().hub().expansionPresetRequested.fire (engine().project->getMainExpansion(), "Saved.vtop");
    }

    EXPECT_NE (engine().instrument->findPlugin ("Keys[2]"), nullptr);
    EXPECT_THAT (alerts.shown, IsEmpty());
}

TEST_F (Product, AHostParameterThatLeadsNowhereOrBeginsOutsideItsRangeIsTold)
{
    open (R"({"pg":["Main"],"p":[{"n":"Level","pg":0,"m":{"t":"Gain","p":77}},
              {"n":"Low","pg":1,"m":{"t":"Gain","p":-2147483648},"st":-2147483648},
              {"n":"Tone","d":6,"m":{"t":"OfAnotherPatch","p":3}}]})");
    EXPECT_EQ (plugin->getParameterValueFromText (1, "50"), 0.5f);
    EXPECT_THAT (alerts.shown, UnorderedElementsAre (HasSubstr (R"("Level" names parameter 77 of "Gain", which has 6)"),
                                                     HasSubstr (R"("Low" names parameter -1 of "Gain")"),
                                                     HasSubstr (R"("Low": "pg" names page 1, and the last is 0)"),
                                                     HasSubstr (R"("Tone": "d" takes 0 to 1, not 6)")));
}

TEST_F (Product, MisspeltWordsAndNamesGivenTwiceInTheListOfHostParametersAreTold)
{
    open (R"({"pages":["Main"],"p":[{"name":"Level","m":{"t":"Gain","p":5}},{"n":"Gain","m":{"t":"Gain","p":5}},
              {"n":"Gain","pg":"Main","remark":"again","m":[{"t":"Gain","parameter":5},{"target":"Gain","p":5}]},
              {"n":"Pan","m":{"t":"Gain","p":5},"default":0.5,"hiden":true}]})");
    EXPECT_THAT (alerts.shown, UnorderedElementsAre (HasSubstr (R"(: the file has no "pages")"),
                                                     HasSubstr (R"(: parameter 0 lacks its "n")"),
                                                     HasSubstr (R"(: two parameters have the name "Gain")"),
                                                     HasSubstr (R"("Gain": "pg" takes a number, not "Main")"),
                                                     HasSubstr (R"("Gain": "m" has no "parameter")"),
                                                     HasSubstr (R"("Gain": "target" should probably be "t")"),
                                                     HasSubstr (R"("Pan": a parameter has no "default")"),
                                                     HasSubstr (R"("Pan": "hiden" should probably be "hidden")")));
}
