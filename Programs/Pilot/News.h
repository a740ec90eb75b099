#pragma once

#include "Pilot.h"

class UKRMessage;
class UKROnboardingStep;

/** Returns the current step of the onboarding, with the player's own keys in the places that its texts leave for them. */
FString DescribeObjective(UWorld* World);

/** Prints what appears on a player's screen by itself: a new objective, each message of the story, and what others or the server write in the chat. */
class FNews
{
public:
	FNews(UGameInstance& InGame, FPilot::FPrinter InPrinter);

	/** Call it once after each frame of the engine. */
	void Tick();

private:
	void ReportObjective(UWorld* World);
	void ReportStory(UWorld* World);
	void ReportChat(UWorld* World);

	UGameInstance& Game;
	FPilot::FPrinter Printer;

	TWeakObjectPtr<const UKROnboardingStep> Objective;
	TWeakObjectPtr<const UKRMessage> Message;
	float TimeOfLastChat = 0.f;
};
