#include "News.h"

#include "Blueprint/UserWidget.h"
#include "Blueprint/WidgetTree.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Components/PanelWidget.h"
#include "Components/TextBlock.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "FactoryReport.h"
#include "Input/KRInputLibrary.h"
#include "Narrative/KRMessage.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRGameUI.h"
#include "UI/KRPopupWidget.h"

namespace
{
	/** Returns what a widget says, or what the texts inside it say together. */
	FString ReadTexts(UWidget& Widget)
	{
		TArray<FString> Texts;
		const auto Read = [&Texts](UWidget* Each)
		{
			if (const UTextBlock* const Text = Cast<UTextBlock>(Each); Text && !Text->GetText().IsEmpty())
			{
				Texts.Add(Text->GetText().ToString());
			}
		};
		Read(&Widget);
		if (const UUserWidget* const Popup = Cast<UUserWidget>(&Widget))
		{
			Popup->WidgetTree->ForEachWidget(Read);
		}
		return FString::Join(Texts, TEXT(" "));
	}
}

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
		ReportNotifications(World);
		ReportFuses(World);
		ReportHealth(World);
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

void FNews::ReportNotifications(UWorld* World)
{
	const UKRGameUI* const GameUI = UKRGameUI::GetOfLocalPlayer(World);
	const UPanelWidget* const Panel = GameUI ? Cast<UPanelWidget>(GameUI->GetWidgetFromName(TEXT("Notifications"))) : nullptr;
	TArray<TWeakObjectPtr<UWidget>> Shown(Panel ? Panel->GetAllChildren() : TArray<UWidget*>());
	if (UKRPopupWidget* const Popup = GameUI ? GameUI->GetPopup() : nullptr)
	{
		Shown.Add(Popup);
	}
	for (const TWeakObjectPtr<UWidget>& Each : Shown)
	{
		if (!Notifications.Contains(Each))
		{
			Printer(ReadTexts(*Each) + (Each->IsA<UKRPopupWidget>() ? TEXT(" ('close' closes this popup.)") : TEXT("")));
		}
	}
	Notifications = MoveTemp(Shown);
}

void FNews::ReportFuses(UWorld* World)
{
	const int32 NumBefore = std::exchange(NumBlownFuses, CountBlownFuses(*World));
	if (NumBlownFuses > NumBefore)
	{
		Printer(TEXT("A fuse has blown, because its machines need more power than there is. At an open building of their circuit, 'reset fuse' resets it."));
	}
}

void FNews::ReportHealth(UWorld* World)
{
	constexpr float TellingLoss = 25.f;
	const AKRPlayerController* const Player = Cast<AKRPlayerController>(Game.GetFirstLocalPlayerController());
	const AKRCharacterPlayer* const Body = Player ? Cast<AKRCharacterPlayer>(Player->GetControlledCharacter()) : nullptr;
	const float Now = IsValid(Body) && Body->GetHealthComponent() ? Body->GetHealthComponent()->GetCurrentHealth() : Health;
	if (Now <= 0.f && Health > 0.f)
	{
		Printer(TEXT("You have died. A friend can revive you, or the key 'Respawn' brings you back without your belongings; 'keys' names it."));
		Health = 0.f;
	}
	else if (Now > 0.f && Now <= Health - TellingLoss)
	{
		Printer(FString::Printf(TEXT("You are hurt: %d of 100 health is left."), FMath::CeilToInt32(Now)));
		Health = Now;
	}
	Health = FMath::Max(Health, Now);
}

void FNews::ReportChat(UWorld* World)
{
	const AKRChatManager* const Manager = AKRChatManager::Get(World);
	TArray<FChatMessageStruct> Messages;
	if (Manager)
	{
		Manager->GetReceivedChatMessages(Messages);
	}
	// Each world has a clock of its own, so the same message may come at the same time in the next one.
	const TArray<FString> Printed = Chat == Manager ? MoveTemp(ChatHistory) : TArray<FString>();
	Chat = Manager;
	ChatHistory.Reset();
	const APlayerController* const Player = Game.GetFirstLocalPlayerController();
	for (const FChatMessageStruct& Each : Messages)
	{
		const FString& Entry = ChatHistory.Add_GetRef(FString::Printf(TEXT("%f %s %s"), Each.ServerTimeStamp, *Each.CachedPlayerName, *Each.MessageString));
		const bool bIsOwn = Player && Each.Sender && Each.Sender == Player->PlayerState;
		if (!bIsOwn && !Printed.Contains(Entry))
		{
			Printer(FString::Printf(TEXT("%s: %s"), *AKRChatManager::GetChatMessageName(Each), *Each.MessageString));
		}
	}
}
