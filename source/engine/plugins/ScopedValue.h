// Gives a variable a value for the length of a scope, and the old one back on every way out.
#pragma once

namespace Vto
{

/** The variable may be an atomic. */
template <class Variable, class Value>
class ScopedValue
{
public:
    ScopedValue (Variable& variable, Value value) : variable (variable), before (variable) { variable = value; }
    ScopedValue (ScopedValue const&) = delete;
    ~ScopedValue() { variable = before; }

private:
    Variable& variable;
    Value const before;
};

} // namespace Vto
