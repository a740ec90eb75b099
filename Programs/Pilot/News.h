#pragma once

#include "Pilot.h"

class AKRChatManager;
class AKRPriorityPowerSwitchInfo;
class UKRMessage;
class UKROnboardingStep;
class UWidget;

/** Returns the current step of the onboarding, with the player's own keys in the places that its texts leave for them. */
FString DescribeObjective(UWorld* World);

/**
 * Prints what appears on a player's screen by itself: a new objective, each message of the story, notifications, popups, blown fuses, load shedders that have
 * gone off, lost health, death and revival, and what others or the server write in the chat.
 */
class FNews
{
public:
	FNews(UGameInstance& InGame, FPilot::FPrinter InPrinter);

	/** Call it once after each frame of the engine. */
	void Tick();

private:
	void ReportObjective(UWorld* World);
	void ReportStory(UWorld* World);
	void ReportNotifications(UWorld* World);
	void ReportFuses(UWorld* World);
	void ReportLoadShedders(UWorld* World);
	void ReportHealth(UWorld* World);
	void ReportChat(UWorld* World);

	UGameInstance& Game;
	FPilot::FPrinter Printer;

	TWeakObjectPtr<const UKROnboardingStep> Objective;
	TWeakObjectPtr<const UKRMessage> Message;
	/** The notifications and the popup that were on the screen in the last frame. */
	TArray<TWeakObjectPtr<UWidget>> Notifications;
	int32 NumBlownFuses = 0;
	/** Those that were on in the last frame. */
	TArray<TWeakObjectPtr<const AKRPriorityPowerSwitchInfo>> LoadSheddersOn;
	/** The player's health in the last frame, in quarters that have begun. It is 0 while he is dead. */
	int32 QuartersOfHealth = 4;

	TWeakObjectPtr<const AKRChatManager> Chat;
	/** What Chat held in the last frame, each message with its time. */
	TArray<FString> ChatHistory;
};
