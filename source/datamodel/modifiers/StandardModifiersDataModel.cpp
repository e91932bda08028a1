/*
 * Resolves a path by peeling off one modifier at a time. GetElement asks the layer of value texts,
 * which sits on a collection of models, each paired with a function that recognises its kind of
 * path. A modifier asks this whole model again for what is left of the path, so lookups recurse
 * until a path belongs to the inner model or to a modifier without an inner element. Initialise
 * swaps what depends on the page while the models stay in place.
 */
#include "datamodel/modifiers/StandardModifiersDataModel.h"

#include "datamodel/modifiers/CombiningModifiers.h"
#include "datamodel/modifiers/EnablingModifiers.h"
#include "datamodel/modifiers/FilterEmptyStringsElement.h"
#include "datamodel/modifiers/GestureModifiers.h"
#include "datamodel/modifiers/HoldingDataModel.h"
#include "datamodel/modifiers/PageValueModels.h"
#include "datamodel/modifiers/TextModifiers.h"
#include "datamodel/modifiers/ValueModifiers.h"
#include "datamodel/modifiers/ValueStringReplacing.h"

// The order of the members matters: prefixLookups refers to the models above it and valueStrings
// to prefixLookups, so each is destroyed before what it refers to.
struct StandardModifiersDataModel::Models
{
    /** Inner paths are asked of the whole model again, which is how modifiers nest. */
    NumericDataModel<juce::String>& whole;

    HoldingDataModel holding { whole };
    WrappingModel<juce::String, InvertingElement> inverting { whole };
    AsDBDataModel asDB { whole, AsDBElement::Mode::Scale };
    AsDBDataModel asDBFromGain { whole, AsDBElement::Mode::Gain };
    MaxMinDataModel maxMin { whole };
    // Takes no reference to the whole model, because the rest of its path is a description and not
    // another path.
    FixedDataModel fixed {};
    WrappingModel<juce::String, NonZeroElement> nonZero { whole };
    WrappingModel<juce::String, FineIncrementElement> fineIncrement { whole };
    WrappingModel<juce::String, FromGestureElement> fromGesture { whole };
    WrappingModel<juce::String, FilterEmptyStringsElement> filterEmptyStrings { whole };
    WrappingModel<RangedEnablingDataModelIndexType, RangedEnablingElement> enabling { whole };
    LocalDataModel local {};
    ModulatedParameterDataModel modulatedParameter { whole };
    WrappingModel<PrefixSuffixDataModelIndexType, PrefixSuffixElement> prefixSuffix { whole };
    WrappingModel<AffineMapDataModelIndexType, AffineMapElement> affineMap { whole };
    WrappingModel<DisplayValueDataModelIndexType, DisplayValueElement> displayValue { whole };
    GroupingDataModel grouping { whole };
    WrappingModel<ParameterStringReplacingDataModelIndexType, ParameterStringReplacingElement> withName { whole };
    TabLimitedDataModel tabLimited { whole };

    CollatingDataModel<juce::String> prefixLookups {};
    ValueStringReplacingDataModel valueStrings { prefixLookups };
};

// The models get a reference to an object still under construction, so their constructors must not
// look up elements through it.
StandardModifiersDataModel::StandardModifiersDataModel (NumericDataModel<juce::String>& inner)
    : models (new Models { *this })
{
    auto& lookups = models->prefixLookups;
    // For "Hold/Invert/Parameter 3" the holding model gets "Invert/Parameter 3" and asks the whole
    // model for that.
    lookups.Add (models->holding, AfterPrefix ("Hold/"));
    lookups.Add (models->inverting, AfterPrefix ("Invert/"));
    lookups.Add (models->asDB, AfterPrefix ("AsDB/"));
    lookups.Add (models->asDBFromGain, AfterPrefix ("AsDBFromGain/"));
    lookups.Add (models->maxMin, ParseMaxMinPath);
    lookups.Add (models->fixed, AfterPrefix ("Fixed/"));
    lookups.Add (models->nonZero, AfterPrefix ("NonZero/"));
    lookups.Add (models->fineIncrement, AfterPrefix ("DisableCoarseIncrement/"));
    lookups.Add (models->fromGesture, AfterPrefix ("FromGesture/"));
    lookups.Add (models->filterEmptyStrings, AfterPrefix ("FilterEmptyStrings/"));
    // Two spellings feed one model, as both parsers yield the same index type.
    lookups.Add (models->enabling, ParseIndexedEnablingPath);
    lookups.Add (models->enabling, ParseRangedEnablingPath);
    lookups.Add (models->local, ParseLocalPath);
    lookups.Add (models->modulatedParameter, ParseModulatedParameterPath);
    lookups.Add (models->prefixSuffix, ParsePrefixSuffixPath);
    lookups.Add (models->affineMap, ParseAffineMapPath);
    lookups.Add (models->displayValue, ParseDisplayValuePath);
    lookups.Add (models->grouping, ParseCommandGroupPath);
    lookups.Add (models->withName, ParseWithNamePath);
    lookups.Add (models->tabLimited, ParseTabLimitedPath);
    // This function accepts any path, even one with a modifier prefix, so keep it behind the
    // modifiers.
    lookups.Add (inner, [] (const juce::String& path) { return path; });

    // The tab travels from here to the model and from there, in its Prepare, to the elements.
    Follow (models->tabLimited.currentTab, currentTab);
}

// Defined here because unique_ptr needs the complete Models type to delete it.
StandardModifiersDataModel::~StandardModifiersDataModel() = default;

ElementHandle StandardModifiersDataModel::GetElement (const juce::String& path)
{
    // Every level takes stack, here and in each query; a page file must not be able to use it up.
    constexpr int maxNesting = 64;

    // Calls at nesting 0 to 63 go on; the 65th one inside another gets an empty handle.
    if (nesting >= maxNesting)
        return {};

    // The old value returns on every way out, so this counts depth and not lookups: two calls in
    // succession start at the same level.
    const juce::ScopedValueSetter<int> deeper (nesting, nesting + 1);
    return models->valueStrings.GetElement (path);
}

void StandardModifiersDataModel::Initialise (StandardModifiersDataModelInitialisationInterface& description)
{
    // Cleared even if the new page brings no replacements, or those of the previous page would
    // remain.
    models->valueStrings.ClearAllReplacementStrings();

    if (const auto replacements = description.GetValueStringReplacements())
        for (const auto& [path, list] : *replacements)
            models->valueStrings.SetReplacementStrings (path, list);

    // Living local elements save to their old storage and load from the new one during this call.
    models->local.localStorage.Set (description.GetLocalStorage());
    // Grouping elements read this at every gesture; with null, gestures pass through without a
    // group.
    models->grouping.commandGroup.Set (description.GetCommandGroupInterface());
}
