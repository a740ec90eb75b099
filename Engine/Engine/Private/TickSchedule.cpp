/*
 * Calls the tick functions of a world in order of group, priority and prerequisites. BeginFrame
 * advances the clock and puts the due functions into one queue per group, RunGroup works through
 * one queue, and EndFrame closes the frame. The groups must run in ascending order, because
 * CurrentGroup decides where a function enabled in mid-frame is queued. The registration of a
 * function holds its places in the lists and its times. FTickFunction keeps its settings itself
 * until it is registered and then passes changes on to the schedule.
 */
#include "TickSchedule.h"

#include "Components/ActorComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "Misc/WorldAccessCheck.h"

namespace
{
	// The sum of the frame times has small rounding errors, so a call may come this much too early.
	constexpr double IntervalTolerance = 1e-5;
}

bool FTickSchedule::IsDue(const FTickFunction& Function) const
{
	// Without an interval, a function is due in each frame that the pause allows. NextTime is 0
	// after enabling, so a function with an interval is due at once the first time.
	return (!bPausedFrame || Function.bTickEvenWhenPaused) && (Function.TickInterval <= 0.f || Time >= Function.Registration->NextTime - IntervalTolerance);
}

void FTickSchedule::BeginFrame(float DeltaSeconds, ELevelTick TickType, bool bPaused)
{
	// QueuedFrame and DoneFrame are compared with this number, so the marks of the last frame
	// expire without being reset.
	++Frame;
	Time += DeltaSeconds;
	Delta = DeltaSeconds;
	Type = TickType;
	bPausedFrame = bPaused;
	CurrentGroup = TG_PrePhysics;

	// Closes the gaps and keeps the order: from A, null, B the entry B moves to index 1, its
	// EnabledIndex becomes 1 and the array shrinks to 2.
	if (NumHoles > 0)
	{
		int32 Kept = 0;
		for (int32 Index = 0; Index < Enabled.Num(); ++Index)
		{
			FTickFunction* const Function = Enabled[Index];
			if (Function && Index != Kept)
			{
				Function->Registration->EnabledIndex = Kept;
				Enabled[Kept] = Function;
			}
			Kept += Function != nullptr;
		}
		Enabled.SetNum(Kept, EAllowShrinking::No);
		NumHoles = 0;
	}
	if (bPaused)
	{
		// A function that does not tick during a pause must not receive the time of the pause later.
		for (FTickFunction* Function : Enabled)
		{
			FTickFunction::FRegistration& State = *Function->Registration;
			if (!Function->bTickEvenWhenPaused)
			{
				// Both times move along with the clock. If the last call was at 4 and the clock
				// stands at 5, a pause of 2 seconds gives 6 and 7, still 1 second apart. The
				// markers -1 (not called yet) and 0 (not planned yet) must stay as they are.
				State.LastTime += State.LastTime >= 0.0 ? DeltaSeconds : 0.0;
				State.NextTime += State.NextTime > 0.0 ? DeltaSeconds : 0.0;
			}
		}
	}
	// The first pass queues the functions with high priority, so they come ahead of the others in
	// their group. Within a pass, the order of enabling counts.
	for (const bool bHighPriority : { true, false })
	{
		for (FTickFunction* Function : Enabled)
		{
			if (Function->bHighPriority == bHighPriority && IsDue(*Function))
			{
				Queue(*Function);
			}
		}
	}
}

// Queues a function behind its prerequisites and returns the group it will run in. A function runs
// no earlier than the latest group among them: one for TG_PrePhysics with a prerequisite in
// TG_PostPhysics is moved to TG_PostPhysics. The function must be registered.
ETickingGroup FTickSchedule::Queue(FTickFunction& Function)
{
	FTickFunction::FRegistration& State = *Function.Registration;
	if (State.QueuedFrame == Frame)
	{
		return State.QueueGroup; // this also ends a circle of prerequisites
	}
	// Marked before the recursion below, or a circle of prerequisites would not end.
	State.QueuedFrame = Frame;
	// The queues of earlier groups have already run in this frame. The current one can still grow
	// while RunGroup goes through it.
	State.QueueGroup = FMath::Max<ETickingGroup>(Function.TickGroup, CurrentGroup);

	ETickingGroup Group = State.QueueGroup;
	// Backwards, so that removing an entry whose target is gone does not shift those still to be
	// visited.
	for (int32 Index = Function.Prerequisites.Num() - 1; Index >= 0; --Index)
	{
		FTickFunction* Prerequisite = Function.Prerequisites[Index].Get();
		if (!Prerequisite)
		{
			Function.Prerequisites.RemoveAt(Index);
		}
		else if (Prerequisite->Registration && Prerequisite->Registration->Schedule.Get() == this && Prerequisite->bEnabled
			&& Prerequisite->Registration->DoneFrame != Frame && IsDue(*Prerequisite))
		{
			// A prerequisite that is disabled, already done, not due or in another schedule does
			// not hold the function back.
			Group = FMath::Max(Group, Queue(*Prerequisite));
		}
	}
	State.QueueGroup = Group;
	State.QueueIndex = Queues[Group].Add(&Function);
	return Group;
}

void FTickSchedule::Unqueue(FTickFunction& Function)
{
	FTickFunction::FRegistration& State = *Function.Registration;
	if (State.QueueIndex != INDEX_NONE)
	{
		// The entry is set to null and not removed, since the QueueIndex of the later functions
		// must stay right and RunGroup may be iterating.
		Queues[State.QueueGroup][State.QueueIndex] = nullptr;
		State.QueueIndex = INDEX_NONE;
	}
}

void FTickSchedule::RunGroup(ETickingGroup Group)
{
	CurrentGroup = Group;
	for (int32 Index = 0; Index < Queues[Group].Num(); ++Index) // by index, because a function may enable others
	{
		if (FTickFunction* Function = Queues[Group][Index])
		{
			Execute(*Function);
		}
	}
	Queues[Group].Reset();
	CurrentGroup = static_cast<ETickingGroup>(Group + 1); // functions that are enabled between two groups, as by a timer, run in the next one
}

void FTickSchedule::Execute(FTickFunction& Function)
{
	// Leaving the queue and marking the frame come before any call. A circle of prerequisites
	// therefore does not come back to this function, and a function that is disabled and enabled
	// again during its tick does not run twice in the frame.
	Unqueue(Function);
	Function.Registration->DoneFrame = Frame;

	// The prerequisites come earlier in the queue, unless their priority is lower.
	for (int32 Index = 0; Index < Function.Prerequisites.Num(); ++Index)
	{
		FTickFunction* Prerequisite = Function.Prerequisites[Index].Get();
		if (Prerequisite && Prerequisite->Registration && Prerequisite->Registration->Schedule.Get() == this
			&& Prerequisite->Registration->QueueIndex != INDEX_NONE)
		{
			Execute(*Prerequisite);
			// The prerequisite's tick may have disabled or unregistered this function.
			if (!Function.Registration || !Function.bEnabled)
			{
				return;
			}
		}
	}

	// Taken after the loop, because the calls in it may have reset the registration.
	FTickFunction::FRegistration& State = *Function.Registration;
	float FunctionDelta = Delta;
	// With an interval of 0.1 and frames of 0.03, a function first called at 0.03 is planned for
	// 0.13 and runs at 0.15 with a delta of 0.12. The next call is planned for 0.23 and not 0.25,
	// so delays do not add up. The first call after enabling gets the plain frame delta.
	if (Function.TickInterval > 0.f)
	{
		if (State.LastTime >= 0.0)
		{
			FunctionDelta = static_cast<float>(Time - State.LastTime);
		}
		// Calls follow each other at equal intervals, unless the frames are longer than the interval.
		State.NextTime = FMath::Max((State.NextTime > 0.0 ? State.NextTime : Time) + Function.TickInterval, Time);
	}
	State.LastTime = Time;

	static const FGraphEventRef NoEvent;
	Function.ExecuteTick(FunctionDelta, Type, ENamedThreads::GameThread, NoEvent); // the call may destroy the function
}

// Functions enabled from now on are just listed; the next BeginFrame queues them.
void FTickSchedule::EndFrame() { CurrentGroup = TG_MAX; }

void FTickSchedule::Register(FTickFunction& Function)
{
	Function.Registration = MakeUnique<FTickFunction::FRegistration>();
	// This is a shared reference, so a registered function keeps the schedule alive.
	Function.Registration->Schedule = AsShared();
	// Cleared so that a following SetEnabled with true sees a change and really adds the function
	// to the list.
	Function.bEnabled = false;
}

void FTickSchedule::Unregister(FTickFunction& Function)
{
	// The lists hold raw pointers, so the function must leave them before its registration goes.
	SetEnabled(Function, false);
	Function.Registration.Reset();
}

void FTickSchedule::SetEnabled(FTickFunction& Function, bool bEnabled)
{
	if (Function.bEnabled == bEnabled)
	{
		return;
	}
	Function.bEnabled = bEnabled;
	FTickFunction::FRegistration& State = *Function.Registration;
	if (bEnabled)
	{
		State.EnabledIndex = Enabled.Add(&Function);
		State.NextTime = 0.0;
		State.LastTime = -1.0;
		// Enabled within a frame, the function still runs in that frame, unless it has already run
		// or is not due.
		if (CurrentGroup != TG_MAX && State.DoneFrame != Frame && IsDue(Function))
		{
			Queue(Function);
		}
	}
	else
	{
		Unqueue(Function);
		// Lets the function be queued again if it is enabled once more in this frame. Frame
		// numbers start at 1, so 0 matches none.
		State.QueuedFrame = 0;
		Enabled[State.EnabledIndex] = nullptr;
		State.EnabledIndex = INDEX_NONE;
		++NumHoles;
	}
}

void FTickSchedule::SetInterval(FTickFunction& Function, float Interval)
{
	FTickFunction::FRegistration& State = *Function.Registration;
	// A new interval can bring the next call forward but not push it back. At time 10 with a call
	// planned for 15, an interval of 2 gives 12, while 8 keeps 15. An interval of 0 or less clears
	// the plan.
	State.NextTime = Interval > 0.f ? FMath::Min(State.NextTime > 0.0 ? State.NextTime : Time + Interval, Time + Interval) : 0.0;
}

FTickFunction::FTickFunction()
	: TickGroup(TG_PrePhysics)
	, EndTickGroup(TG_PrePhysics)
	, bTickEvenWhenPaused(false)
	, bCanEverTick(false)
	, bStartWithTickEnabled(false)
	, bAllowTickOnDedicatedServer(true)
	, bHighPriority(false)
	, bRunOnAnyThread(false)
	, TickInterval(0.f)
{}

FTickFunction::FTickFunction(const FTickFunction& Other)
	: FTickFunction()
{
	*this = Other;
}

// Copies the settings but not the registration, the prerequisites or bEnabled. The schedule knows
// a function by its address, so a copy has to be registered by itself.
FTickFunction& FTickFunction::operator=(const FTickFunction& Other)
{
	TickGroup = Other.TickGroup;
	EndTickGroup = Other.EndTickGroup;
	bTickEvenWhenPaused = Other.bTickEvenWhenPaused;
	bCanEverTick = Other.bCanEverTick;
	bStartWithTickEnabled = Other.bStartWithTickEnabled;
	bAllowTickOnDedicatedServer = Other.bAllowTickOnDedicatedServer;
	bHighPriority = Other.bHighPriority;
	bRunOnAnyThread = Other.bRunOnAnyThread;
	TickInterval = Other.TickInterval;
	return *this;
}

// The schedule must not keep a pointer to a destroyed function.
FTickFunction::~FTickFunction() { UnRegisterTickFunction(); }

void FTickFunction::RegisterTickFunction(ULevel* Level)
{
	CheckWorldAccess(TEXT("Changing a tick function"));
	// A second registration has no effect, nor does one without a level or world.
	if (!Registration && Level && Level->OwningWorld && (bAllowTickOnDedicatedServer || Level->OwningWorld->GetNetMode() != NM_DedicatedServer))
	{
		FTickSchedule& Schedule = Level->OwningWorld->GetTickSchedule();
		const bool bStart = bStartWithTickEnabled || bEnabled; // the function may have been enabled before it was registered
		Schedule.Register(*this);
		Schedule.SetEnabled(*this, bStart);
	}
}

void FTickFunction::UnRegisterTickFunction()
{
	CheckWorldAccessIf(IsTickFunctionRegistered(), TEXT("Changing a tick function"));
	if (Registration)
	{
		// The local reference keeps the schedule alive while Unregister resets the registration,
		// which may hold the last other one.
		const TSharedPtr<FTickSchedule> Schedule = Registration->Schedule;
		Schedule->Unregister(*this);
	}
}

void FTickFunction::SetTickFunctionEnable(bool bInEnabled)
{
	CheckWorldAccessIf(IsTickFunctionRegistered(), TEXT("Changing a tick function"));
	if (Registration)
	{
		Registration->Schedule->SetEnabled(*this, bInEnabled);
	}
	else
	{
		// Remembered for RegisterTickFunction, which starts the function if either flag is set.
		bStartWithTickEnabled = bInEnabled;
		bEnabled = bInEnabled;
	}
}

void FTickFunction::UpdateTickIntervalAndCoolDown(float NewTickInterval)
{
	CheckWorldAccessIf(IsTickFunctionRegistered(), TEXT("Changing a tick function"));
	if (Registration)
	{
		Registration->Schedule->SetInterval(*this, NewTickInterval);
	}
	TickInterval = NewTickInterval;
}

void FTickFunction::AddPrerequisite(UObject* TargetObject, FTickFunction& TargetTickFunction)
{
	CheckWorldAccessIf(IsTickFunctionRegistered(), TEXT("Changing a tick function"));
	// A target that cannot tick and is not registered would have no effect on the order, so it is
	// not stored.
	if (TargetTickFunction.bCanEverTick || TargetTickFunction.IsTickFunctionRegistered())
	{
		Prerequisites.AddUnique(FTickPrerequisite(TargetObject, TargetTickFunction));
	}
}

void FTickFunction::RemovePrerequisite(UObject* TargetObject, FTickFunction& TargetTickFunction)
{
	CheckWorldAccessIf(IsTickFunctionRegistered(), TEXT("Changing a tick function"));
	Prerequisites.RemoveSwap(FTickPrerequisite(TargetObject, TargetTickFunction));
}

void FTickFunction::ExecuteTick(float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent)
{
	// Reaching the base version is a programming error and stops the program where checks are
	// compiled in.
	checkf(false, TEXT("A tick function was called that does not override ExecuteTick"));
}

FString FTickFunction::DiagnosticMessage() { return TEXT("FTickFunction"); }

void FActorTickFunction::ExecuteTick(float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent)
{
	if (IsValid(Target))
	{
		// The actor's own time factor is applied here: a frame of 0.02 at a dilation of 0.5
		// arrives as 0.01.
		Target->TickActor(DeltaTime * Target->CustomTimeDilation, TickType, *this);
	}
}

FString FActorTickFunction::DiagnosticMessage() { return GetFullNameSafe(Target) + TEXT("[TickActor]"); }

void FActorComponentTickFunction::ExecuteTick(
	float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent)
{
	// The component may have been unregistered while its tick function was still enabled.
	if (IsValid(Target) && Target->IsRegistered())
	{
		const AActor* Owner = Target->GetOwner();
		Target->TickComponent(DeltaTime * (Owner ? Owner->CustomTimeDilation : 1.f), TickType, this);
	}
}

FString FActorComponentTickFunction::DiagnosticMessage() { return GetFullNameSafe(Target) + TEXT("[TickComponent]"); }
