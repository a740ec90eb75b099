/*
 * Works through lines of commands for the local player, one step at a time. Type and InsertFile
 * fill the queue; Tick, called once per frame, turns the next line into a step and tries it until
 * it reports no obstacle or its patience ends. A step can queue others through Then, which run
 * before the next line begins. A failure or the stop line empties the queue and releases the keys.
 * The Get functions dereference what the Find functions return, so they need a player who is
 * there; Tick checks this before it tries a step.
 */
#include "Pilot.h"

#include "Character/KRCharacterPlayer.h"
#include "Commands.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerInput.h"
#include "GameFramework/PlayerState.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Player/KRPlayerController.h"
#include "Windows.h"

FPilot::FPilot(UGameInstance& InGame, FPrinter InPrinter)
	: Game(InGame)
	, Printer(MoveTemp(InPrinter))
{}

AKRPlayerController* FPilot::FindController() const
{
	return Game.GetWorld() ? Cast<AKRPlayerController>(Game.GetFirstLocalPlayerController(Game.GetWorld())) : nullptr;
}

// Steps can rely on more than the body: if this is not null, the player state, the game state and
// the inventory exist too.
AKRCharacterPlayer* FPilot::FindCharacter() const
{
	const AKRPlayerController* const Controller = FindController();
	const bool bHasStates = Controller && Controller->PlayerState && GetWorld().GetGameState(); // After a travel, they may arrive later than his body.
	AKRCharacterPlayer* const Character = bHasStates ? Cast<AKRCharacterPlayer>(Controller->GetControlledCharacter()) : nullptr;
	return IsValid(Character) && Character->GetInventory() ? Character : nullptr;
}

AKRPlayerController& FPilot::GetController() const { return *FindController(); }

AKRCharacterPlayer& FPilot::GetCharacter() const { return *FindCharacter(); }

UWorld& FPilot::GetWorld() const { return *Game.GetWorld(); }

// ---------------------------------------------------------------------------------------------------------------------
// Lines and steps

void FPilot::Type(const FString& Line)
{
	if (Line.TrimStartAndEnd() == StopLine)
	{
		// This has to be worked out before DropLines, which empties Steps.
		const FString Answer = Steps.IsEmpty() ? FString(TEXT("Nothing is going on.")) : FString::Printf(TEXT("'%s' is stopped."), *CurrentLine.Text);
		Print(Answer + DropLines());
		if (UWindowCalls* const Calls = FindController() ? FindCalls(*this) : nullptr)
		{
			Calls->Server_Craft(nullptr, 0); // Otherwise, the server would go on with the crafts that were ordered.
		}
	}
	else if (!Line.TrimStartAndEnd().IsEmpty())
	{
		// An empty place marks a line that was typed. Such a line is not echoed, gets a hint when
		// it waits, and fails without a prefix.
		Lines.Add({ Line.TrimStartAndEnd(), FString() });
	}
}

FObstacle FPilot::InsertFile(const FString& Path)
{
	constexpr int32 MaxDepth = 16;
	// Lines of a file lie one level deeper than the line that plays it. A line at depth 15 can
	// still play a file, but the lines of that file, at 16, cannot.
	if (CurrentLine.Depth >= MaxDepth)
	{
		return TEXT("The command files play each other without end.");
	}
	FString Text;
	if (!FFileHelper::LoadFileToString(Text, *(FPaths::IsRelative(Path) ? FPaths::ProjectDir() / Path : Path)))
	{
		return TEXT("The file cannot be read.");
	}
	TArray<FString> FileLines;
	// Empty lines are kept, so that Index + 1 is the true line number in the file.
	Text.ParseIntoArray(FileLines, TEXT("\n"), false);

	TArray<FLine> OwnLines;
	bool bIsOwnPart = true;
	for (int32 Index = 0; Index < FileLines.Num(); ++Index)
	{
		const FString Line = FileLines[Index].TrimStartAndEnd();
		if (Line.StartsWith(TEXT("[")) && Line.EndsWith(TEXT("]")))
		{
			TArray<FString> Players;
			Line.Mid(1, Line.Len() - 2).ParseIntoArrayWS(Players);
			// A heading such as [Ann Bob] limits the lines below it to these players, until the
			// next heading. Lines above the first heading are for everybody.
			bIsOwnPart = Players.Contains(GetController().PlayerState->GetPlayerName());
		}
		else if (bIsOwnPart && !Line.IsEmpty() && !Line.StartsWith(TEXT(";")))
		{
			OwnLines.Add({ Line, FString::Printf(TEXT("%s:%d"), *Path, Index + 1), CurrentLine.Depth + 1 });
		}
	}
	// The lines go to the front, so the file is played before whatever waits behind the line that
	// called it.
	Lines.Insert(OwnLines, 0);
	return Unless(!OwnLines.IsEmpty(), FString::Printf(TEXT("The file has no lines for %s."), *GetController().PlayerState->GetPlayerName()));
}

// New steps wait in a list of their own, because Steps must not change while its first entry is
// being run.
void FPilot::Then(FAttempt Attempt, double Patience) { AddedSteps.Add({ MoveTemp(Attempt), Patience }); }

void FPilot::ThenPause(double Seconds)
{
	// StepTime starts at zero for each step, so it measures the pause. The patience exceeds the
	// pause, or the step would fail instead of ending.
	Then([this, Seconds] { return Unless(StepTime >= Seconds, TEXT("The time has not passed.")); }, Seconds + DefaultPatience);
}

void FPilot::BeginNextLine()
{
	CurrentLine = Lines[0];
	Lines.RemoveAt(0);
	if (!CurrentLine.Place.IsEmpty())
	{
		Print(TEXT("> ") + CurrentLine.Text);
	}
	FArguments Arguments;
	const FCommand& Command = FindCommand(CurrentLine.Text, Arguments);
	// The command is captured by reference, so it has to outlive the step; the arguments are
	// copied.
	Steps.Add({ [this, &Command, Arguments] { return Command.Begin(*this, Arguments); }, Command.Patience, true });
}

void FPilot::Tick(double DeltaSeconds)
{
	++Frame;
	if (IsIdle())
	{
		return;
	}
	if (Steps.IsEmpty())
	{
		BeginNextLine();
	}

	// Without a body, the step is not tried, but it gets at least DefaultPatience, so even a
	// command without patience can outlast a short absence.
	const bool bHasBody = FindCharacter() != nullptr;
	const FObstacle Obstacle = bHasBody ? Steps[0].Attempt() : TEXT("The player has no body.");
	if (Obstacle.IsEmpty())
	{
		// The finished step goes first, then its own steps take its place: if A of A, B adds X and
		// Y, then X, Y, B remain.
		Steps.RemoveAt(0);
		Steps.Insert(AddedSteps, 0);
		StepTime = 0.0;
	}
	else if (StepTime >= (bHasBody ? Steps[0].Patience : FMath::Max(Steps[0].Patience, DefaultPatience)))
	{
		Fail(Obstacle);
	}
	else
	{
		// The time grows only after the check above, so a patience of 0 allows one attempt.
		// Comparing the times before and after prints the hint once.
		const double TimeBefore = std::exchange(StepTime, StepTime + DeltaSeconds);
		if (Steps[0].bBeginsLine && CurrentLine.Place.IsEmpty() && TimeBefore < SecondsUntilHint && StepTime >= SecondsUntilHint)
		{
			Print(FString::Printf(TEXT("'%s' waits; 'stop' ends it. %s"), *CurrentLine.Text, *Obstacle));
		}
	}
	// Steps that a failed attempt has added are dropped; otherwise each new attempt would add them
	// again.
	AddedSteps.Reset();
}

void FPilot::Fail(const FObstacle& Obstacle)
{
	const FString Prefix = CurrentLine.Place.IsEmpty() ? FString() : CurrentLine.Place + TEXT(": ");
	Failure = FString::Printf(TEXT("%s'%s' has failed. %s"), *Prefix, *CurrentLine.Text, *Obstacle);
	++NumFailures;
	Print(Failure + DropLines());
}

FString FPilot::DropLines()
{
	// The quit line survives, so a failure does not keep the game from being quit.
	const int32 NumDropped = Lines.RemoveAll([](const FLine& Line) { return Line.Text != QuitLine; });
	Steps.Reset();
	StepTime = 0.0;
	while (!KeysDown.IsEmpty())
	{
		// The key is copied, because SetKeyDown removes the entry from the array and still needs
		// the key afterwards.
		SetKeyDown(FKey(KeysDown.Last()), false);
	}
	return NumDropped > 0 ? FString::Printf(TEXT(" Lines dropped behind it: %d."), NumDropped) : FString();
}

// ---------------------------------------------------------------------------------------------------------------------
// Keyboard and mouse

void FPilot::SetKeyDown(const FKey& Key, bool bDown)
{
	if (KeysDown.Contains(Key) == bDown)
	{
		return;
	}
	if (bDown)
	{
		KeysDown.Add(Key);
	}
	else
	{
		KeysDown.Remove(Key);
	}
	if (AKRPlayerController* const Controller = FindController())
	{
		bDown ? Controller->PlayerInput->PressKey(Key.GetFName()) : Controller->PlayerInput->ReleaseKey(Key.GetFName());
	}
}

double FPilot::FMouseAxis::MoveTowards(double Angle, double WantedAngle, bool bFollowsLastMove)
{
	constexpr double LeastTellingTurn = 0.0001;
	constexpr double LeastDegreesPerUnit = 0.01, MostDegreesPerUnit = 1.0; // The sensitivity that players can set lies between them.
	constexpr double MaxTurnPerFrame = 30.0;
	const double LastTurn = FRotator::NormalizeAxis(Angle - LastAngle);
	// If 10 units have turned the view by 2 degrees, one unit is worth 0.2, and 20 missing degrees
	// need 100 units. An inverted axis gives a negative value, which the sign keeps.
	if (bFollowsLastMove && LastMove != 0.0 && FMath::Abs(LastTurn) > LeastTellingTurn)
	{
		// Something else may have turned the view as well. Within these limits, the next movement still has an effect, which corrects the mistake.
		const double Learned = LastTurn / LastMove;
		DegreesPerUnit = FMath::Sign(Learned) * FMath::Clamp(FMath::Abs(Learned), LeastDegreesPerUnit, MostDegreesPerUnit);
	}
	LastAngle = Angle;
	LastMove = FMath::Clamp(FRotator::NormalizeAxis(WantedAngle - Angle), -MaxTurnPerFrame, MaxTurnPerFrame) / DegreesPerUnit;
	return LastMove;
}

double FPilot::TurnTowards(const FRotator& Rotation)
{
	AKRPlayerController& Controller = GetController();
	const FRotator View = Controller.GetControlRotation();
	if (!Controller.IsLookInputIgnored()) // While a window takes the mouse, moving it would teach nothing.
	{
		// True only if the last turn was in the frame just before. After a gap, the change of the
		// view says nothing about the last movement.
		const bool bFollowsLastMove = std::exchange(FrameOfLastTurn, Frame) + 1 == Frame;
		Controller.InputKey({ EKeys::MouseX, IE_Axis, FVector(Yaw.MoveTowards(View.Yaw, Rotation.Yaw, bFollowsLastMove), 0.0, 0.0), 1 });
		Controller.InputKey({ EKeys::MouseY, IE_Axis, FVector(Pitch.MoveTowards(View.Pitch, Rotation.Pitch, bFollowsLastMove), 0.0, 0.0), 1 });
	}

	// The angle is measured from the view before this movement, and wrapped, so from 350 to 10
	// degrees 20 are missing.
	const FRotator Missing = (Rotation - View).GetNormalized();
	return FMath::Max(FMath::Abs(Missing.Yaw), FMath::Abs(Missing.Pitch));
}
