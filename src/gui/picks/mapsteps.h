// Commands that ask the user for one thing after another on the map, written in the order in which it happens:
//
//     qv::MapSteps CAzimuthDlg::PickLine()
//     {
//         const qv::Suspended hidden(*this);
//         const qv::MapAsker map(place_, this);
//         const auto from = co_await map.PickPoint({.prompt = u"Wskaż pierwszy punkt:"_s});
//         if (!from)
//             co_return; // the user gave up
//         const auto to = co_await map.PickPoint({.prompt = u"Wskaż drugi punkt:"_s, .from = from->Place(database)});
//         ...
//     }
//
// When the owner of the questions goes meanwhile, the steps end where they wait; what they hold is let go.
// Whatever the steps still need after a question must be their own: parameters by value, no captures of a lambda.
// A prompt that is made up at run time needs a named question (`qv::PointAsk ask{...}; co_await map.PickPoint(ask)`):
// GCC 12 destroys a question in braces twice, which only texts in the source survive.
#pragma once

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <utility>

namespace qv {

struct MapSteps
{
    struct promise_type
    {
        MapSteps get_return_object() { return {}; }
        std::suspend_never initial_suspend() noexcept { return {}; }
        std::suspend_never final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { std::terminate(); }
    };
};

// Where steps wait for the user. Whoever drops the wait without an end drops the steps with it.
template <typename Answer>
class StepWait
{
public:
    StepWait(std::coroutine_handle<> steps, Answer& answer) : steps_(steps), answer_(answer) {}
    StepWait(const StepWait&) = delete;
    StepWait& operator=(const StepWait&) = delete;
    ~StepWait()
    {
        if (steps_)
            steps_.destroy();
    }

    // Null once the steps went on.
    Answer* Given() { return steps_ ? &answer_ : nullptr; }
    // With what was given until now.
    void End()
    {
        if (const auto steps = std::exchange(steps_, {}))
            steps.resume();
    }

private:
    std::coroutine_handle<> steps_;
    Answer& answer_; // in the steps
};

// What `co_await` takes: begins to ask, and gives the answer when the wait is ended.
template <typename Answer>
class MapQuestion
{
public:
    using Wait = std::shared_ptr<StepWait<Answer>>;

    // Without `ask` there is nobody left to answer.
    explicit MapQuestion(std::function<void(Wait)> ask) : ask_(std::move(ask)) {}

    bool await_ready() const { return !ask_; }
    void await_suspend(std::coroutine_handle<> steps)
    {
        // The steps may be gone with this object when `ask` returns.
        const auto ask = std::exchange(ask_, nullptr);
        ask(std::make_shared<StepWait<Answer>>(steps, answer_));
    }
    Answer await_resume() { return std::move(answer_); }

private:
    std::function<void(Wait)> ask_;
    Answer answer_{};
};

} // namespace qv
