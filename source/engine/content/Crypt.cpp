/*
 * Shuffles the 256 byte values by a key. Kiss turns the key into a stream of bytes, and Crypt
 * takes pairs of positions from it to swap, then tabulates the inverse; equal keys give equal
 * tables.
 */
#include "engine/content/Crypt.h"

#include <numeric>

namespace Vto
{
namespace
{
/** The KISS generator: the sum of a congruential, a shifting and a multiply-with-carry one. */
class Kiss
{
public:
    explicit Kiss (std::string const& key)
    {
        // One character is added to each word. Through int8_t the sum is the same whether char is
        // signed or not, so 0xff subtracts 1.
        uint32_t* const words[] = { &congruential, &shifted, &multiplied, &carry };
        for (size_t i = 0; i < std::size (words) && i < key.size(); ++i)
            *words[i] += (uint32_t) (int8_t) key[i];
    }

    uint8_t nextByte()
    {
        congruential = congruential * 69069 + 12345;

        shifted ^= shifted << 13;
        shifted ^= shifted >> 17;
        shifted ^= shifted << 5;

        uint64_t const product = uint64_t (698769069) * multiplied + carry;
        multiplied = (uint32_t) product;
        carry = (uint32_t) (product >> 32);

        return (uint8_t) (congruential + shifted + multiplied);
    }

private:
    uint32_t congruential = 123456789, shifted = 362436000, multiplied = 521288629, carry = 7654321;
};
} // namespace

Crypt::Crypt (std::string const& key)
{
    constexpr int numSwaps = 4096;
    Kiss random (key);
    std::iota (permutation.begin(), permutation.end(), 0);

    for (int i = 0; i < numSwaps; ++i)
    {
        // Drawn in a statement of its own, as the order of two draws within one call is
        // unspecified.
        auto const first = random.nextByte();
        std::swap (permutation[first], permutation[random.nextByte()]);
    }

    for (size_t i = 0; i < permutation.size(); ++i)
        inverse[permutation[i]] = (uint8_t) i;
}
} // namespace Vto
