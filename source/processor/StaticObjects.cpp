// A host may end its process without releasing its instances. Their threads run on to the very end and meet whatever is
// gone before. So the library's static objects stay as long as there is an instance.

#include <juce_events/juce_events.h>

namespace
{
struct Destruction
{
    void (*destroy) (void*);
    void* object;
};

void DestroyUnlessInUse (void* data)
{
    const std::unique_ptr<Destruction> destruction (static_cast<Destruction*> (data));

    // JUCE's message manager goes with the last instance.
    if (juce::MessageManager::getInstanceWithoutCreating() == nullptr)
        destruction->destroy (destruction->object);
}
} // namespace

// A static object announces its destructor by a call of `__cxa_atexit`, which the linker leads here.
extern "C" int __real___cxa_atexit (void (*) (void*), void* object, void* library);

extern "C" int __wrap___cxa_atexit (void (*destroy) (void*), void* object, void* library)
{
    return __real___cxa_atexit (DestroyUnlessInUse, new Destruction { destroy, object }, library);
}
