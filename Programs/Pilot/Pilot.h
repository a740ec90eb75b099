#pragma once

#include "CoreMinimal.h"
#include "InputCoreTypes.h"

class AKRCharacterPlayer;
class AKRPlayerController;
class UGameInstance;
class UWorld;

/** What keeps a step from being done, as a sentence for the player. It is empty once the step is done. */
using FObstacle = FString;

/** Returns no obstacle if the condition holds, and otherwise the given one. */
inline FObstacle Unless(bool bCondition, const FString& Obstacle) { return bCondition ? FObstacle() : Obstacle; }

/**
 * Plays the local player of a game from lines of text, such as "walk to 0 500" or "press E". It uses only what a real player's keys and
 * windows reach, and knows only what his machine knows.
 *
 * The lines are carried out one after the other, and most of them take many frames. A line that fails drops all lines that wait behind it.
 * A line that is not one of the pilot's commands goes to the player's console, and fails if the console does not know it either.
 */
class FPilot
{
public:
	using FPrinter = TFunction<void(const FString&)>;
	/** A part of a command. It is tried once in each frame, until it returns no obstacle. */
	using FAttempt = TFunction<FObstacle()>;

	/** For how many seconds a step is tried unless it names another time. That is enough for several round trips on a bad line. */
	static constexpr double DefaultPatience = 10.0;
	/** A typed line that cannot begin tells the reason after so many seconds, while it is still tried. */
	static constexpr double SecondsUntilHint = 1.0;

	FPilot(UGameInstance& InGame, FPrinter InPrinter);
	FPilot(const FPilot&) = delete;
	FPilot& operator=(const FPilot&) = delete;

	/** The line that takes effect as soon as it is typed. */
	static constexpr const TCHAR* StopLine = TEXT("stop");
	/** The line that leaves the game. It keeps its turn whatever happens to the lines before it. */
	static constexpr const TCHAR* QuitLine = TEXT("quit");

	/** Adds a line behind those that wait. StopLine ends the current line and the work at a bench instead, and drops all others. */
	void Type(const FString& Line);
	/** Goes on with the current line. Call it once after each frame of the engine. */
	void Tick(double DeltaSeconds);

	bool IsIdle() const { return Steps.IsEmpty() && Lines.IsEmpty(); }
	/** Returns the last line that has failed, with its place and the reason. It is empty if none has. */
	const FString& GetFailure() const { return Failure; }
	int32 GetNumFailures() const { return NumFailures; }

	// --- For the commands. A step is tried only while the player has a controller and a body, and the world its game state. ---

	AKRPlayerController& GetController() const;
	AKRCharacterPlayer& GetCharacter() const;
	UWorld& GetWorld() const;
	void Print(const FString& Text) const { Printer(Text); }

	/** Adds a step that follows the current one, and the steps that the current one has already added. */
	void Then(FAttempt Attempt, double Patience = DefaultPatience);
	void ThenPause(double Seconds);
	/** Returns for how many seconds the current step has been tried. */
	double GetStepTime() const { return StepTime; }

	/** Puts this player's lines of a command file before the lines that wait. A relative path starts at the project's folder. */
	FObstacle InsertFile(const FString& Path);

	/** Presses or releases a key, unless it is in that state already. */
	void SetKeyDown(const FKey& Key, bool bDown);
	/** Moves the mouse so that the view turns towards a rotation. Returns how many degrees are still missing. */
	double TurnTowards(const FRotator& Rotation);

private:
	struct FLine
	{
		FString Text;
		/** The file and the number of the line; empty for a line that was typed. */
		FString Place;
		/** Through how many command files the line was reached. */
		int32 Depth = 0;
	};

	struct FStep
	{
		FAttempt Attempt;
		double Patience = DefaultPatience;
		bool bBeginsLine = false;
	};

	/** One direction of the mouse. Like a player, the pilot learns its sensitivity from what the last movement has done. */
	struct FMouseAxis
	{
		/** Returns the movement that should turn the view from one angle to the other. */
		double MoveTowards(double Angle, double WantedAngle, bool bFollowsLastMove);

		double DegreesPerUnit = 1.0;
		double LastAngle = 0.0;
		double LastMove = 0.0;
	};

	AKRPlayerController* FindController() const;
	AKRCharacterPlayer* FindCharacter() const;
	void BeginNextLine();
	void Fail(const FObstacle& Obstacle);
	/** Drops the current line and those that wait, other than QuitLine, lets go of all keys, and returns how many lines were dropped, as a sentence. */
	FString DropLines();

	UGameInstance& Game;
	FPrinter Printer;

	TArray<FLine> Lines;
	FLine CurrentLine;
	/** What is left of the current line, with the current step first. */
	TArray<FStep> Steps;
	TArray<FStep> AddedSteps;
	double StepTime = 0.0;
	FString Failure;
	int32 NumFailures = 0;

	TArray<FKey> KeysDown;
	FMouseAxis Yaw, Pitch;
	uint64 Frame = 0;
	uint64 FrameOfLastTurn = 0;
};
