#include "News.h"

#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Input/KRInputLibrary.h"
#include "Narrative/KRMessage.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRGameUI.h"

FString DescribeObjective(UWorld* World)
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get(World);
	const UKROnboardingStep* const Current = Tutorial ? Tutorial->GetCurrentOnboardingStep() : nullptr;
	if (!Current)
	{
		return TEXT("There is no objective.");
	}
	const auto NameKeys = [World](const FText& Line)
	{ return UKRInputLibrary::FormatStringWithInputActionNames(World->GetFirstPlayerController(), Line, false).ToString(); };
	return FString::Printf(TEXT("Objective: %s. %s"), *Current->Title.ToString(), *FString::JoinBy(Current->Objectives, TEXT(" "), NameKeys));
}

FNews::FNews(UGameInstance& InGame, FPilot::FPrinter InPrinter)
	: Game(InGame)
	, Printer(MoveTemp(InPrinter))
{}

void FNews::Tick()
{
	if (UWorld* const World = Game.GetWorld())
	{
		ReportObjective(World);
		ReportStory(World);
		ReportChat(World);
	}
}

void FNews::ReportObjective(UWorld* World)
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get(World);
	const UKROnboardingStep* const Current = Tutorial ? Tutorial->GetCurrentOnboardingStep() : nullptr;
	if (Current && Current != Objective)
	{
		Objective = Current;
		Printer(DescribeObjective(World));
	}
}

void FNews::ReportStory(UWorld* World)
{
	const UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer(World);
	const UKRAudioMessage* const Playing = GameUI ? GameUI->GetActiveAudioMessage() : nullptr;
	const UKRMessage* const Current = Playing ? Playing->GetMessage() : nullptr;
	if (Current && Current != Message)
	{
		Printer(FString::Printf(TEXT("%s: %s"), *Current->mTitle.ToString(), *Current->mMessage.ToString()));
	}
	Message = Current;
}

void FNews::ReportChat(UWorld* World)
{
	TArray<FChatMessageStruct> Messages;
	if (const AKRChatManager* const Chat = AKRChatManager::Get(World))
	{
		Chat->GetReceivedChatMessages(Messages);
	}
	const APlayerController* const Player = Game.GetFirstLocalPlayerController();
	const float TimeBefore = TimeOfLastChat;
	for (const FChatMessageStruct& Each : Messages)
	{
		const bool bIsOwn = Player && Each.Sender && Each.Sender == Player->PlayerState;
		if (Each.ServerTimeStamp > TimeBefore && !bIsOwn)
		{
			Printer(FString::Printf(TEXT("%s: %s"), *AKRChatManager::GetChatMessageName(Each), *Each.MessageString));
		}
		TimeOfLastChat = FMath::Max(TimeOfLastChat, Each.ServerTimeStamp);
	}
}
