/*
 * Gathers weighted observations into normal equations, solves them with a sparse LDLT factor and
 * yields the elements of the inverse that accuracies need. Expect records which places of the
 * lower triangle the observations fill, and the first BeginRound turns them into a fixed sparse
 * matrix and a list of value slots. Add walks that list instead of searching, so each round must
 * add the same unknowns in the same order as Expect saw them. Solve factorises and finds the
 * corrections; FindCofactors and then Cofactor work from its factor.
 */
#include "qvcommon/survey/normalequations.h"

#include <Eigen/SparseCholesky>
#include <algorithm>
#include <cmath>
#include <numeric>

namespace qv {

namespace {

using Matrix = Eigen::SparseMatrix<double>;
using Factor = Eigen::SimplicialLDLT<Matrix, Eigen::Lower, Eigen::AMDOrdering<int>>;

// A smaller pivot is an unknown that could lie dozens of metres away without any observation noticing.
constexpr double smallestPivot = 0.001;

// The places of the lower triangle that the observations fill, each with its index among the values.
class Pattern
{
public:
    explicit Pattern(std::size_t size) : size_(size)
    {
        // The diagonal comes first, so slots[i] belongs to the diagonal of unknown i, as Hold
        // expects. It also leaves no column empty, without which Build would write too few column
        // starts.
        for (std::size_t i = 0; i < size; ++i)
            Touch(i, i);
    }

    void Touch(std::size_t a, std::size_t b)
    {
        // Unknowns 5 and 2 meet in column 2, row 5, whichever comes first.
        columns_.push_back(static_cast<int>(std::min(a, b)));
        rows_.push_back(static_cast<int>(std::max(a, b)));
    }

    // The index of each touched place, in the order of the touches; the first ones are the diagonal.
    std::vector<int> Build(Matrix& matrix) const
    {
        // With two unknowns and the touches (0,0), (1,1), (1,0), (1,0) the inner rows become 0, 1,
        // 1, the column starts 0, 2, 3 and the slots 0, 2, 1, 1: repeated touches share a value.
        const std::vector<std::size_t> order = ByColumn();
        std::vector<int> slots(columns_.size());
        // Holds -1 for a row that the current column has not met, then 0 as a mere mark, then the
        // index of its value.
        std::vector<int> slotOfRow(size_, -1);
        std::vector<int> inner;
        std::vector<int> outer{0};
        std::vector<int> rows;
        for (std::size_t begin = 0; begin < order.size();) {
            const int column = columns_[order[begin]];
            std::size_t end = begin;
            rows.clear();
            for (; end < order.size() && columns_[order[end]] == column; ++end)
                if (int& slot = slotOfRow[Index(rows_[order[end]])]; slot < 0) {
                    slot = 0;
                    rows.push_back(rows_[order[end]]);
                }
            // Compressed columns want ascending rows, so the indices can be given out only after
            // sorting.
            std::ranges::sort(rows);
            for (const int row : rows) {
                slotOfRow[Index(row)] = static_cast<int>(inner.size());
                inner.push_back(row);
            }
            for (; begin < end; ++begin)
                slots[order[begin]] = slotOfRow[Index(rows_[order[begin]])];
            // Clearing just the rows in use spares a pass over all unknowns for each column.
            for (const int row : rows)
                slotOfRow[Index(row)] = -1;
            outer.push_back(static_cast<int>(inner.size()));
        }
        const std::vector<double> zeros(inner.size());
        const auto size = static_cast<Eigen::Index>(size_);
        // The assignment copies the mapped arrays, which end with this method.
        matrix = Eigen::Map<const Matrix>(size, size, static_cast<Eigen::Index>(inner.size()), outer.data(),
                                          inner.data(), zeros.data());
        return slots;
    }

private:
    static std::size_t Index(int place) { return static_cast<std::size_t>(place); }

    // A counting sort. After the partial sum, starts[c] is the first position of column c and
    // moves on with each touch placed: columns 0, 1, 0 give the order 0, 2, 1.
    std::vector<std::size_t> ByColumn() const
    {
        std::vector<std::size_t> starts(size_ + 1);
        for (const int column : columns_)
            ++starts[Index(column) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        std::vector<std::size_t> order(columns_.size());
        for (std::size_t i = 0; i < columns_.size(); ++i)
            order[starts[Index(columns_[i])]++] = i;
        return order;
    }

    std::size_t size_;
    std::vector<int> columns_;
    std::vector<int> rows_;
};

// The elements of the inverse where the factor has elements, from the last column to the first. That is all that the
// accuracy of observations and points needs, and takes about as long as the factor itself.
class SelectedInverse
{
public:
    // Refers to the matrix inside the factor instead of copying it, so the factor has to outlive
    // this object.
    explicit SelectedInverse(const Factor& factor)
        : lower_(factor.matrixL().nestedExpression()), diagonal_(factor.vectorD().cwiseInverse()),
          values_(lower_.outerIndexPtr()[lower_.cols()])
    {
        const int size = static_cast<int>(lower_.cols());
        Eigen::VectorXd column = Eigen::VectorXd::Zero(size); // of the factor
        Eigen::VectorXd sums = Eigen::VectorXd::Zero(size);
        // A column needs the finished elements of columns to its right, hence the backward order.
        for (int j = size - 1; j >= 0; --j)
            FindColumn(j, column, sums);
    }

    // Takes places in the factor's order, not numbers of unknowns. A place that the factor does
    // not store yields 0, whatever the true element of the inverse is.
    double At(int i, int j) const
    {
        if (i == j)
            return diagonal_[i];
        if (i < j)
            std::swap(i, j);
        const int* begin = lower_.innerIndexPtr() + lower_.outerIndexPtr()[j];
        const int* end = lower_.innerIndexPtr() + lower_.outerIndexPtr()[j + 1];
        const int* found = std::lower_bound(begin, end, i);
        return found == end || *found != i ? 0 : values_[found - lower_.innerIndexPtr()];
    }

private:
    // With the inverse Z, Z(k,j) = -sum of Z(k,m) L(m,j) over m > j, and Z(j,j) = 1/D(j) - sum of
    // Z(k,j) L(k,j). For the matrix with rows (4, 2) and (2, 3), L(1,0) is 0.5 and D is 4, 2; so
    // Z(1,1) = 0.5, Z(1,0) = -0.25 and Z(0,0) = 0.25 + 0.125 = 0.375.
    void FindColumn(int j, Eigen::VectorXd& column, Eigen::VectorXd& sums)
    {
        const int* rows = lower_.innerIndexPtr();
        const double* factor = lower_.valuePtr();
        const int begin = lower_.outerIndexPtr()[j];
        const int end = lower_.outerIndexPtr()[j + 1];
        for (int a = begin; a < end; ++a) {
            column[rows[a]] = factor[a];
            sums[rows[a]] = 0;
        }
        for (int a = begin; a < end; ++a) {
            const int k = rows[a];
            const double share = factor[a];
            double sum = diagonal_[k] * share;
            // Column k stores Z only below its diagonal, so each element serves twice: for row k,
            // and by symmetry for its own row. Sums of rows outside column j are never read; they
            // are set to 0 when a later column needs them.
            for (int b = lower_.outerIndexPtr()[k]; b < lower_.outerIndexPtr()[k + 1]; ++b) {
                sum += values_[b] * column[rows[b]];
                sums[rows[b]] += values_[b] * share;
            }
            sums[k] += sum;
        }
        for (int a = begin; a < end; ++a) {
            values_[a] = -sums[rows[a]];
            diagonal_[j] -= values_[a] * factor[a];
            // The next column counts on zeros wherever it has no element itself.
            column[rows[a]] = 0;
        }
    }

    const Matrix& lower_;
    Eigen::VectorXd diagonal_;
    Eigen::VectorXd values_;
};

} // namespace

struct NormalEquations::State
{
    explicit State(std::size_t unknowns) : pattern(std::in_place, unknowns), size(unknowns)
    {
        // An unknown without observations gets a pivot that can be looked at instead of ending the factorisation.
        constexpr double nearlyNothing = 1e-9;
        factor.setShift(nearlyNothing);
    }

    // Runs once. Later rounds change only values, so the elimination order found here stays good
    // for each factorisation.
    void Prepare()
    {
        slots = pattern->Build(matrix);
        pattern.reset();
        factor.analyzePattern(matrix);
    }

    std::optional<Pattern> pattern; // until the first round
    std::size_t size;
    Matrix matrix;
    std::vector<int> slots;
    std::size_t nextSlot = 0;
    Eigen::VectorXd right;
    Eigen::VectorXd corrections;
    double misclosureSquares = 0;
    Factor factor;
    std::optional<SelectedInverse> inverse;
};

NormalEquations::NormalEquations(std::size_t unknownCount) : state_(std::make_unique<State>(unknownCount)) {}
// Stands here because unique_ptr can destroy a State only where its definition is known.
NormalEquations::~NormalEquations() = default;
NormalEquations::NormalEquations(NormalEquations&&) noexcept = default;

// Allowed only until the first BeginRound, which drops the pattern.
void NormalEquations::Expect(Terms terms)
{
    for (std::size_t i = 0; i < terms.size(); ++i)
        for (std::size_t j = 0; j <= i; ++j)
            state_->pattern->Touch(terms[i].unknown, terms[j].unknown);
}

void NormalEquations::BeginRound()
{
    if (state_->pattern)
        state_->Prepare();
    std::fill_n(state_->matrix.valuePtr(), state_->matrix.nonZeros(), 0.0);
    state_->right.setZero(static_cast<Eigen::Index>(state_->size));
    state_->misclosureSquares = 0;
    // Skips the slots of the diagonal touches; those of the observations follow.
    state_->nextSlot = state_->size;
}

void NormalEquations::Add(Terms terms, double misclosure)
{
    double* values = state_->matrix.valuePtr();
    const int* slot = state_->slots.data() + state_->nextSlot;
    for (std::size_t i = 0; i < terms.size(); ++i) {
        const auto [unknown, coefficient] = terms[i];
        for (std::size_t j = 0; j < i; ++j) {
            const double product = coefficient * terms[j].coefficient;
            // Two terms of one observation may name the same unknown. Their product then falls on
            // the diagonal, where both halves of the square count: coefficients 1 and 2 give 1 + 4
            // + 4 = 9.
            values[*slot++] += terms[j].unknown == unknown ? 2 * product : product;
        }
        values[*slot++] += coefficient * coefficient;
        state_->right[static_cast<Eigen::Index>(unknown)] += coefficient * misclosure;
    }
    state_->nextSlot = static_cast<std::size_t>(slot - state_->slots.data());
    state_->misclosureSquares += misclosure * misclosure;
}

// Belongs after BeginRound, which clears the values. The right side stays as it is, so the weight
// pulls the correction towards 0.
void NormalEquations::Hold(std::size_t unknown, double weight)
{
    state_->matrix.valuePtr()[state_->slots[unknown]] += weight;
}

std::optional<std::size_t> NormalEquations::Solve()
{
    if (state_->size == 0)
        return {};
    state_->factor.factorize(state_->matrix);
    if (state_->factor.info() != Eigen::Success)
        return 0;
    const Eigen::VectorXd pivots = state_->factor.vectorD();
    Eigen::Index weakest = 0;
    // The negated comparison also catches a NaN. Pivots stand in the factor's order, and the
    // inverse permutation leads back to the caller's unknown.
    if (const double pivot = pivots.minCoeff(&weakest); !(pivot > smallestPivot))
        return static_cast<std::size_t>(state_->factor.permutationPinv().indices()[weakest]);
    state_->corrections = -state_->factor.solve(state_->right);
    return {};
}

std::span<const double> NormalEquations::Corrections() const
{
    return {state_->corrections.data(), static_cast<std::size_t>(state_->corrections.size())};
}

double NormalEquations::MisclosureSquares() const
{
    return state_->misclosureSquares;
}

// Uses that the squares after the solution equal those before plus corrections times right side.
// Misclosures 1 and 3 on one unknown with coefficient 1 give the correction -2 and 10 - 8 = 2.
// Rounding could push a perfect fit below 0, hence the maximum.
double NormalEquations::ResidualSquares() const
{
    const double reduction = state_->size == 0 ? 0 : state_->corrections.dot(state_->right);
    return std::max(0.0, state_->misclosureSquares + reduction);
}

// Has to be repeated after another Solve, as the elements stay those of the factor they were
// computed from.
void NormalEquations::FindCofactors()
{
    if (state_->size > 0)
        state_->inverse.emplace(state_->factor);
}

double NormalEquations::Cofactor(Terms terms) const
{
    const auto& place = state_->factor.permutationP().indices();
    double cofactor = 0;
    for (std::size_t i = 0; i < terms.size(); ++i)
        for (std::size_t j = 0; j <= i; ++j) {
            const double element = state_->inverse->At(place[static_cast<Eigen::Index>(terms[i].unknown)],
                                                       place[static_cast<Eigen::Index>(terms[j].unknown)]);
            cofactor += (i == j ? 1 : 2) * terms[i].coefficient * terms[j].coefficient * element;
        }
    return cofactor;
}

} // namespace qv
