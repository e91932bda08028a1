// Renders plug-in types, to listen to and to look at: effects and modulators over a drum pattern and a few notes,
// oscillators and players over a few keys.
//
//     render_effects --list [<type id> [<parameter>=<value 0..1>...]]
//     render_effects <folder> [<type id> [<parameter>=<value 0..1> | <settings as JSON>]...]

#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <locale>
#include <sstream>

using namespace signals;

namespace
{
constexpr int second = 48000, beat = second / 2; // at 120 BPM
constexpr int length = 6 * second;               // two bars of sound, then room for the tail
constexpr double rate = second, pi = M_PI;

struct Sound
{
    Signal left = silence (length), right = left;
};

/** Adds one beat of a function of the time in seconds. */
template <typename Voice>
void play (Sound& sound, int start, float pan, Voice&& voice)
{
    for (int i = 0; i < beat; ++i)
    {
        const auto x = float (voice (i / rate));
        sound.left[size_t (start + i)] += x * std::min (2 - 2 * pan, 1.0f);
        sound.right[size_t (start + i)] += x * std::min (2 * pan, 1.0f);
    }
}

Sound makeDrums()
{
    Sound sound;
    const auto white = noise (beat + 1);
    const auto noiseAt = [&] (double t, size_t ahead = 0) { return white[size_t (t * rate + 0.5) + ahead]; };
    const auto kick = [] (double t)
    { return 0.7 * std::exp (-14.0 * t) * std::sin (2.0 * pi * (50.0 * t + 3.0 * (1.0 - std::exp (-40.0 * t)))); };
    const auto snare = [&] (double t)
    { return 0.3 * std::exp (-25.0 * t) * (noiseAt (t) + std::sin (2.0 * pi * 190.0 * t)); };
    const auto hat = [&] (double t) { return 0.08 * std::exp (-90.0 * t) * (noiseAt (t) - noiseAt (t, 1)); };

    for (int i = 0; i < 8; ++i)
    {
        i % 2 == 0 ? play (sound, i * beat, 0.5f, kick) : play (sound, i * beat, 0.45f, snare);
        play (sound, i * beat + beat / 2, 0.75f, hat);
    }

    return sound;
}

/** Sawtooth notes with a rest in the middle; the last one is 30 cents sharp. */
Sound makeNotes()
{
    Sound sound;
    const std::pair<int, double> notes[] { { 0, 220.0 }, { 1, 261.63 }, { 2, 329.63 }, { 5, 440.0 }, { 6, 224.0 } };

    for (const auto& [onBeat, hertz] : notes)
    {
        play (sound, onBeat * beat, 0.5f,
              [frequency = hertz] (double t)
              {
                  double saw = 0.0;

                  for (int harmonic = 1; harmonic * frequency < 6000.0; ++harmonic)
                      saw += std::sin (2.0 * pi * harmonic * frequency * t) / harmonic;

                  return 0.2 * saw * std::min ({ 1.0, 100.0 * t, 50.0 * (0.5 - t) });
              });
    }

    return sound;
}

/** 32-bit float, so that what exceeds full scale stays visible. */
void writeWave (const std::filesystem::path& path, const Sound& sound)
{
    std::ofstream file (path, std::ios::binary);
    file << wavOf ({ sound.left, sound.right }, rate);

    if (! file.flush())
        throw std::runtime_error ("Cannot write " + path.string());
}

/** Three single keys, then a chord held for a bar. */
void playKeys (TypeRig& rig, int frame)
{
    const struct
    {
        int key, from, to;
    } notes[] { { 45, 0, 1 }, { 69, 1, 2 }, { 93, 2, 3 }, { 57, 4, 8 }, { 60, 4, 8 }, { 64, 4, 8 } };

    for (const auto& note : notes)
    {
        if (frame == note.from * beat)
            rig.press (note.key);
        else if (frame == note.to * beat)
            rig.release (note.key);
    }
}

/** The name of a parameter and its value. */
std::pair<std::string, float> readChoice (const std::string& choice)
{
    const auto equals = choice.rfind ('=');

    if (equals == std::string::npos)
        throw std::invalid_argument ("No value in " + choice);

    std::istringstream text (choice.substr (equals + 1));
    text.imbue (std::locale::classic());
    float value = -1;
    text >> std::noskipws >> value;

    if (text.fail() || text.peek() != EOF || value < 0 || value > 1)
        throw std::invalid_argument ("\"" + choice + "\": the value is to be a number from 0 to 1, such as 0.5");

    return { choice.substr (0, equals), value };
}

bool isSettings (const std::string& choice) { return choice[0] == '{' || choice[0] == '"'; }

/** The text of a type's settings, which may be written as in a patch: `"pluginSettings": {…}`, in braces or not. */
std::string readSettings (const std::string& choice)
{
    auto settings = TypeRig::json (choice[0] == '{' ? choice : '{' + choice + '}');

    if (const auto members = Ostrak::makeObject (settings); members.count ("pluginSettings") > 0)
    {
        for (const auto& [name, value] : members)
            if (name != "pluginSettings")
                throw std::invalid_argument ('"' + name + "\" can only be set in a patch, unlike \"pluginSettings\"");

        settings = members.at ("pluginSettings");
    }

    return Ostrak::toJsonText (settings);
}

/** The engine takes no notice of settings that a type doesn't have, as patches outlive them. */
void checkSettings (Vto::VtoPlugin& plugin, const std::string& text)
{
    picojson::value state, settings = TypeRig::json (text);
    plugin.getState (state);
    const auto& known = Ostrak::getMember (state, "pluginSettings");

    for (const auto& [name, value] : Ostrak::makeObject (settings))
        if (Ostrak::getMember (known, name).is<picojson::null>())
            throw std::invalid_argument (plugin.getPath() + " has no setting " + name);
}

/** Each of the choices is "<parameter>=<value>" or the text of the type's settings. */
Sound render (const std::string& id, const std::vector<std::string>& choices, Sound sound)
{
    const auto written = std::find_if (choices.begin(), choices.end(), isSettings);
    const auto settings = written != choices.end() ? readSettings (*written) : "";
    TypeRig rig (id, settings);
    rig.setSampleRate (second);
    rig.setTempo (120);

    if (! settings.empty())
        checkSettings (rig.plugin(), settings);

    for (const auto& choice : choices)
    {
        if (isSettings (choice))
            continue;

        const auto [name, value] = readChoice (choice);
        rig.set (name, value);
    }

    if (! choices.empty()) // some types work out their sound a while after the last change
    {
        rig.idle();
        std::this_thread::sleep_for (std::chrono::milliseconds (300));
    }

    rig.startTransport();

    for (int at = 0, block = beat / 100; at < length; at += block)
    {
        rig.idle();
        playKeys (rig, at);
        rig.render (slice (sound.left, at, at + block), slice (sound.right, at, at + block));
        std::copy (rig.left.begin(), rig.left.end(), sound.left.begin() + at);
        std::copy (rig.right.begin(), rig.right.end(), sound.right.begin() + at);
    }

    return sound;
}

void renderAll (const std::filesystem::path& folder, const std::vector<std::string>& ids,
                const std::vector<std::string>& choices)
{
    const auto drums = makeDrums(), notes = makeNotes();
    std::filesystem::create_directories (folder);
    writeWave (folder / "Dry-drums.wav", drums);
    writeWave (folder / "Dry-notes.wav", notes);

    for (const auto& id : ids)
    {
        if (const auto name = id.substr (id[0] == '@'); TypeRig (id).playsNotes)
        {
            writeWave (folder / (name + "-keys.wav"), render (id, choices, {}));
        }
        else
        {
            writeWave (folder / (name + "-drums.wav"), render (id, choices, drums));
            writeWave (folder / (name + "-notes.wav"), render (id, choices, notes));
        }
    }
}

/** All that a parameter can be set to, each with a value for it, if it is one of a few texts; else what 0, 0.5 and 1
    mean. */
std::string rangeOf (Ostrak::InternalPlugin& plugin, int index)
{
    constexpr int steps = 1000, mostChoices = 40;
    const auto textAt = [&] (int step) { return plugin.getParameterDisplay (index, float (step) / steps); };
    std::vector<int> starts { 0 }; // the steps at which another text begins

    for (int i = 1; i <= steps; ++i)
        if (textAt (i) != textAt (starts.back()))
            starts.push_back (i);

    const auto isChoice = starts.size() > 1 && starts.size() <= mostChoices;
    const auto last = isChoice ? int (starts.size()) - 1 : 2;
    std::string range;

    for (int i = 0; i <= last; ++i)
    {
        auto step = int (std::lround (float (steps * i) / float (last)));

        if (isChoice && textAt (step) != textAt (starts[i])) // the choices are not spread evenly
            step = (starts[i] + starts[i + 1]) / 2;

        range += fmt::format ("{}{:g}: {}", i > 0 ? ", " : "", float (step) / steps, textAt (step));
    }

    return range;
}

/** What a patch can say of the type: its parameters, which go by position, and its members with their defaults. With
    values for some of the parameters, only what these mean. */
void describe (const std::string& id, const std::vector<std::string>& choices)
{
    const auto stateOf = [] (const std::string& type)
    {
        picojson::value state;
        TypeRig (type).plugin().getState (state);
        return Ostrak::makeObject (state);
    };

    // An instrument and its layer hold all the others.
    const bool isPlace = id == "@VtoInstrument" || id == "@VtoLayer";
    TypeRig rig (isPlace ? "@4SINE" : id);
    auto& plugin = id == "@VtoInstrument" ? static_cast<Ostrak::InternalPlugin&> (rig.instrument)
                   : isPlace              ? *rig.find ("Layer")
                                          : rig.plugin();

    if (! choices.empty())
    {
        for (const auto& choice : choices)
        {
            const auto [name, value] = readChoice (choice);
            int index = 0;

            while (index < plugin.getNumParameters() && plugin.getParameterName (index) != name)
                ++index;

            if (index == plugin.getNumParameters())
                throw std::invalid_argument (id + " has no parameter " + name);

            fmt::print ("{}: {}\n", choice, plugin.getParameterDisplay (index, value));
        }

        return;
    }

    for (int i = 0; i < plugin.getNumParameters(); ++i)
    {
        const auto value = plugin.getParameter (i);
        fmt::print ("{:>3}  {:<32}{:<10.5g}{:<16}{}\n", i, plugin.getParameterName (i), value,
                    plugin.getParameterDisplay (i, value), rangeOf (plugin, i));
    }

    picojson::value state;
    plugin.getState (state);
    auto members = Ostrak::makeObject (state);

    for (const auto* plain : { "@Gain", "@4SINE" }) // which have none of their own but settings
        for (const auto& [key, value] : stateOf (plain))
            if (key != "pluginSettings")
                members.erase (key);

    for (const auto* rack : { "layers", "midiPlayers", "mods", "oscs", "fxs", "utilities" })
        if (isPlace && members.count (rack) > 0)
            members[rack] = picojson::value { picojson::array() };

    if (! members.empty())
        fmt::print ("\n{}", picojson::value (members).serialize (true));
}
} // namespace

int main (int argc, char** argv)
try
{
    const std::vector<std::string> words (argv + 1, argv + argc);
    const auto ids = TypeRig::allIds();
    const bool lists = ! words.empty() && words[0] == "--list";

    // A folder that was forgotten would get the name of what came next.
    const auto isType = [&] (const std::string& id) { return std::count (ids.begin(), ids.end(), id) > 0; };

    if (words.empty() || (! lists && words[0][0] == '-') || isType (words[0]) || isType ('@' + words[0]))
        throw std::invalid_argument (
            "Usage: render_effects --list [<type id> [<parameter>=<value 0..1>...]]\n"
            "       render_effects <folder> [<type id> [<parameter>=<value 0..1> | <settings as JSON>]...]");

    if (lists && words.size() > 1)
        describe (words[1], { words.begin() + 2, words.end() });
    else if (lists)
        for (const auto& type : Vto::allTypes())
            fmt::print ("{:<30}{:<32}{}\n", type.id, type.displayName, type.category);
    else if (words.size() == 1)
        renderAll (words[0], ids, {});
    else
        renderAll (words[0], { words[1] }, { words.begin() + 2, words.end() });
}
catch (const std::exception& error)
{
    std::cerr << error.what() << '\n';
    return 1;
}
