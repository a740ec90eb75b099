/*
 * Turns changes in the game into printed lines by comparing each tick with what was seen before.
 * Tick fetches the current world and passes it to one report after another. Each report reads its
 * own source, compares it with the members that hold its last state, prints what is new and stores
 * the new state. Game objects are remembered through weak pointers, so this memory keeps none of
 * them alive.
 */
#include "News.h"

#include "Blueprint/UserWidget.h"
#include "Blueprint/WidgetTree.h"
#include "Character/KRCharacterPlayer.h"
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
#include "Power/KRCircuitSubsystem.h"
#include "Power/KRPriorityPowerSwitchInfo.h"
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
			// Empty texts are skipped so that the join adds no stray blanks. Visibility is not
			// checked, so a text block that is hidden at the moment is read as well.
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

	/** Puts the player's own keys into the places that a text leaves for them, as in "Hold {PlayerActions_Use}". */
	FString NameKeys(const UWorld& World, const FText& Text)
	{
		return UKRInputLibrary::FormatStringWithInputActionNames(World.GetFirstPlayerController(), Text, false).ToString();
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
	const auto Read = [World](const FText& Line) { return NameKeys(*World, Line); };
	// Only the objectives pass through NameKeys; the title is printed as it stands. Title T with
	// objectives A and B gives "Objective: T. A B".
	return FString::Printf(TEXT("Objective: %s. %s"), *Current->Title.ToString(), *FString::JoinBy(Current->Objectives, TEXT(" "), Read));
}

// The game instance is held by reference and must outlive this object.
FNews::FNews(UGameInstance& InGame, FPilot::FPrinter InPrinter)
	: Game(InGame)
	, Printer(MoveTemp(InPrinter))
{}

void FNews::Tick()
{
	// The world is fetched anew each time because travel replaces it. While there is none, all
	// remembered states stay as they are.
	if (UWorld* const World = Game.GetWorld())
	{
		ReportObjective(World);
		ReportStory(World);
		ReportNotifications(World);
		ReportFuses(World);
		ReportLoadShedders(World);
		ReportHealth(World);
		ReportChat(World);
	}
}

void FNews::ReportObjective(UWorld* World)
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get(World);
	const UKROnboardingStep* const Current = Tutorial ? Tutorial->GetCurrentOnboardingStep() : nullptr;
	// Objective keeps its value while there is no current step, so the same step is not printed
	// again after a gap.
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
	// Unlike Objective, this also stores null, so a message that plays again after a silence is
	// printed again.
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
		// A widget is printed once, when it appears; later changes to its text are not. Weak
		// pointers also compare serial numbers, so a new widget is not mistaken for a destroyed
		// one.
		if (!Notifications.Contains(Each))
		{
			Printer(ReadTexts(*Each) + (Each->IsA<UKRPopupWidget>() ? TEXT(" ('close' closes this popup.)") : TEXT("")));
		}
	}
	// Replacing the whole list forgets widgets that have left, so one that comes back is printed
	// again.
	Notifications = MoveTemp(Shown);
}

void FNews::ReportFuses(UWorld* World)
{
	// The exchange stores the new count and returns the old one. A rise from 1 to 3 prints one
	// line; a fall to 2 prints nothing but lowers the mark, so a later rise to 3 is told.
	const int32 NumBefore = std::exchange(NumBlownFuses, CountBlownFuses(*World));
	if (NumBlownFuses > NumBefore)
	{
		Printer(TEXT("A fuse has blown, because its machines need more power than there is. At an open building of their circuit, 'reset fuse' resets it."));
	}
}

void FNews::ReportLoadShedders(UWorld* World)
{
	const AKRCircuitSubsystem* const Circuits = AKRCircuitSubsystem::Get(World);
	TArray<TWeakObjectPtr<const AKRPriorityPowerSwitchInfo>> On;
	TArray<FString> GoneOff;
	for (const AKRPriorityPowerSwitchInfo* const Each : Circuits ? Circuits->PowerCircuit_GetPriorityPowerSwitchInfos() : TArray<AKRPriorityPowerSwitchInfo*>())
	{
		if (Each->IsSwitchOn())
		{
			On.Add(Each);
		}
		else if (LoadSheddersOn.Contains(Each))
		{
			// A switch that is off when first seen stays silent, and so does one that disappears
			// while on, since the loop no longer meets it.
			GoneOff.Add(Each->GetSwitchName().IsEmpty() ? FString(TEXT("one without a name")) : Each->GetSwitchName());
		}
	}
	LoadSheddersOn = MoveTemp(On);
	if (!GoneOff.IsEmpty())
	{
		Printer(FString::Printf(TEXT("Load shedders have gone off: %s. They stay off until a player turns them on."), *FString::Join(GoneOff, TEXT(", "))));
	}
}

void FNews::ReportHealth(UWorld* World)
{
	const AKRPlayerController* const Player = Cast<AKRPlayerController>(World->GetFirstPlayerController());
	const AKRCharacterPlayer* const Body = Player ? Cast<AKRCharacterPlayer>(Player->GetControlledCharacter()) : nullptr;
	// Returning before the exchange keeps the stored quarters. After a death they stay 0 until a
	// body is there again, so the revival is still noticed.
	if (!IsValid(Body))
	{
		return; // He is on his way into a world or a new body.
	}
	// Rounding up counts a quarter until it is used up: 0.8 gives 4, a fall to 0.75 gives 3 and is
	// reported, and a further fall to 0.6 still gives 3 and is not.
	const int32 QuartersBefore = std::exchange(QuartersOfHealth, Body->IsAliveAndWell() ? FMath::CeilToInt32(Body->GetHealthPercentage() * 4.f) : 0);
	const int32 Health = FMath::CeilToInt32(Body->GetHealthPercentage() * 100.f);
	// Healing is silent except from 0, but the higher value is already stored, so the next loss of
	// a quarter is reported again.
	if (QuartersOfHealth >= QuartersBefore)
	{
		if (QuartersBefore == 0 && QuartersOfHealth > 0)
		{
			Printer(FString::Printf(TEXT("You are alive again, with %d %% of your health."), Health));
		}
		return;
	}
	if (QuartersOfHealth == 0)
	{
		Printer(NameKeys(*World,
			INVTEXT(
				"You have died. A friend revives you if he holds {PlayerActions_Use} at your body for five seconds. Or 'press {PlayerActions_Respawn}' to come back by "
				"yourself. What you do not keep then stays here, in a crate.")));
		return;
	}
	Printer(FString::Printf(TEXT("You are hurt: %d %% of your health is left.%s"), Health,
		Body->IsInRadioActiveZone() ? TEXT(" Something that you carry or that is near you radiates.") : TEXT("")));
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
	// Rebuilding the history from the manager's present list keeps it from growing beyond that
	// list.
	ChatHistory.Reset();
	const APlayerController* const Player = Game.GetFirstLocalPlayerController();
	for (const FChatMessageStruct& Each : Messages)
	{
		// The time keeps equal texts from one player apart. Own messages are stored too, although
		// they are not printed.
		const FString& Entry = ChatHistory.Add_GetRef(FString::Printf(TEXT("%f %s %s"), Each.ServerTimeStamp, *Each.CachedPlayerName, *Each.MessageString));
		// A message without a sender does not count as the player's own and is printed.
		const bool bIsOwn = Player && Each.Sender && Each.Sender == Player->PlayerState;
		if (!bIsOwn && !Printed.Contains(Entry))
		{
			Printer(FString::Printf(TEXT("%s: %s"), *AKRChatManager::GetChatMessageName(Each), *Each.MessageString));
		}
	}
}
