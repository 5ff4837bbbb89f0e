// Least squares with many unknowns of which each observation touches only a few.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace qv {

class NormalEquations
{
public:
    struct Term
    {
        std::size_t unknown = 0;
        double coefficient = 0;
    };
    using Terms = std::span<const Term>;

    explicit NormalEquations(std::size_t unknownCount);
    ~NormalEquations();
    NormalEquations(NormalEquations&&) noexcept;

    // Which unknowns meet is told once, before the first round: the terms of every observation, in the order in which
    // each round adds them.
    void Expect(Terms terms);

    void BeginRound();
    // A weighted observation: its coefficients, and by how much the computed value exceeds the measured one.
    void Add(Terms terms, double misclosure);
    // Holds an unknown at 0, the more firmly the larger the weight.
    void Hold(std::size_t unknown, double weight);

    // An unknown that the observations leave open, or nothing after success.
    std::optional<std::size_t> Solve();
    std::span<const double> Corrections() const;
    // Weighted sums of squares, before the corrections and after them.
    double MisclosureSquares() const;
    double ResidualSquares() const;

    // What the accuracy of a linear function of the unknowns needs: first for all of them, after the last solution.
    void FindCofactors();
    // For unknowns that some observation has in common.
    double Cofactor(Terms terms) const;

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace qv
