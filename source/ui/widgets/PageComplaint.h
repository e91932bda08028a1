#pragma once

#include "wrapper/Complaint.h"

#include <set>

/** Collects what pages complain of while it lives, for an author who looks at the editor. */
class PageComplaints
{
public:
    explicit PageComplaints (juce::StringArray& complaints) : outer (std::exchange (innermost, &complaints)) {}
    PageComplaints (const PageComplaints&) = delete;
    ~PageComplaints() { innermost = outer; }

private:
    friend void ComplainOfPage (const juce::String&);

    static inline juce::StringArray* innermost = nullptr;
    juce::StringArray* const outer;
};

/** While it lives, what is read belongs to this file, definition or component. */
class PagePlace
{
public:
    explicit PagePlace (const juce::String& name) { names.add (name.quoted()); }
    PagePlace (const PagePlace&) = delete;
    ~PagePlace() { names.remove (names.size() - 1); }

    /** From the file inwards, as a message begins. */
    static juce::String Get() { return names.joinIntoString (": "); }

private:
    static inline juce::StringArray names;
};

/** For a mistake that leaves a page usable. It shows at every opening and in every instance, but the error stream gets
   it once. Message thread only. */
inline void ComplainOfPage (const juce::String& mistake)
{
    if (PageComplaints::innermost != nullptr)
        PageComplaints::innermost->addIfNotAlreadyThere (mistake);

    static std::set<juce::String> told;
    if (told.insert (mistake).second)
        Complain (mistake);
}
