/*
 * Drives the HUD of a local player through calls, keys and console commands and compares what it
 * shows with fixed expectations. All tests but one share a fixture that opens a standalone world,
 * adds a player and binds a listener to his HUD. Results come back as the last crosshair
 * broadcast, as a count of widgets in the viewport, or from getters. A check right after a call
 * demands that the effect happens inside that call, while slower effects are preceded by Advance
 * or AdvanceUntil.
 */
#include "Buildings.h"
#include "Camera/PlayerCameraManager.h"
#include "Components/Image.h"
#include "Components/InputComponent.h"
#include "ContentClass.h"
#include "Debug/KRCheatManager.h"
#include "Engine/Canvas.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerInput.h"
#include "HUDTypes.h"
#include "Keys.h"
#include "KRGameInstance.h"
#include "LocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Rendering/PoolRoot.h"
#include "SetValue.h"
#include "UI/KRDebugOverlayWidget.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRUISettings.h"
#include "UObject/StrongObjectPtr.h"
#include "Widgets/SViewport.h"

/** Counts the widgets of a type that lie in the viewport of a player. */
static int32 CountViewportWidgets(const AKRPlayerController& Player, const TCHAR* Type)
{
	// Needs a controller with a local player, since the way to the viewport leads through him. A
	// widget counts when its description contains Type anywhere, and widgets deeper than
	// GetChildWidgets returns are not searched.
	const auto& Children = Player.GetLocalPlayer()->ViewportClient->GetGameViewportWidget()->GetChildWidgets();
	return Children.FilterByPredicate([Type](const TSharedRef<SWidget>& Widget) { return Widget->ToString().Contains(Type); }).Num();
}

/** A player alone in the sample game, with his HUD. */
class HUD : public FBuildingFixture
{
protected:
	// The members below are ready before this body runs. Binding after the first second keeps the
	// broadcasts of the start-up out of the listener.
	HUD()
	{
		Advance(1.0);
		Display.mOnCrosshairUpdated.AddDynamic(Listener.Get(), &UHUDListener::OnCrosshairUpdated);
	}

	FTestWorld& World = Open(FString(), { NM_Standalone });
	AKRPlayerController& Player = *CastChecked<AKRPlayerController>(AddLocalPlayer(World));
	AKRHUD& Display = *Player.GetHUD<AKRHUD>();
	// A dynamic delegate holds its target only weakly, so this pointer is what saves the listener
	// from garbage collection.
	TStrongObjectPtr<UHUDListener> Listener{ NewObject<UHUDListener>() };
};

TEST_F(HUD, TheCrosshairFollowsItsState)
{
	// The texts are in the listener's format: "hidden None" is an invisible crosshair with a null
	// texture. The custom state shows the default texture because the custom one is null, and it
	// alone shows the red set below, so a colour left over would fail the next case.
	const std::pair<ECrosshairState, const TCHAR*> Cases[] = {
		{ ECrosshairState::ECS_Default, TEXT("FirstPersonCrosshair") },
		{ ECrosshairState::ECS_PickUp, TEXT("Crosshair_Hand") },
		{ ECrosshairState::ECS_Build, TEXT("Crosshair_Trowel") },
		{ ECrosshairState::ECS_Weapon, TEXT("hidden None") },
		{ ECrosshairState::ECS_Workbench, TEXT("FirstPersonCrosshair") },
		{ ECrosshairState::ECS_Custom, TEXT("FirstPersonCrosshair in colour") },
		{ ECrosshairState::ECS_Hidden, TEXT("FirstPersonCrosshair") },
	};
	Display.UpdateCrosshairColorState(FLinearColor::Red);
	Display.SetCrustomCrosshairTexture(nullptr);
	for (const auto& [State, Shown] : Cases)
	{
		Display.SetCrosshairState(State);
		EXPECT_EQ(Listener->Crosshair, Shown);
	}

	Display.SetShowCrossHair(false);
	EXPECT_EQ(Listener->Crosshair, TEXT("hidden FirstPersonCrosshair"));
	Display.SetShowCrossHair(true);
	Display.SetTavriMode(true);
	EXPECT_EQ(Listener->Crosshair, TEXT("hidden FirstPersonCrosshair"));
	// Tavri mode stays on, as the last check on it shows, yet this call brings the crosshair back.
	Display.SetHiddenHUDMode(false);
	EXPECT_EQ(Listener->Crosshair, TEXT("FirstPersonCrosshair")) << "the last mode wins";
	EXPECT_TRUE(Display.GetTavriMode());

	// The panel of the walking player shows the same.
	const UImage* const Image = Cast<UImage>(Display.GetPawnHUD()->GetWidgetFromName(TEXT("Crosshair")));
	ASSERT_TRUE(Image);
	EXPECT_EQ(Image->GetBrush().GetResourceObject()->GetName(), TEXT("FirstPersonCrosshair"));
}

TEST_F(HUD, ADeadPlayerRespawnsBehindAScreenThatTakesAllInput)
{
	const FTestKeys Keys(*this, &Player);
	const TWeakObjectPtr<APawn> Body = Player.GetPawn();
	Player.Suicide();
	ASSERT_TRUE(AdvanceUntil([&] { return Player.NeedRespawn(); }, 5.0));

	int32 NumKeys = 0;
	UInputComponent* const Below = NewObject<UInputComponent>(&Player);
	Below->AddActionBinding({ TEXT("Probe"), IE_Pressed }).ActionDelegate.GetDelegateForManualSet().BindLambda([&] { ++NumKeys; });
	FInputActionKeyMapping& Mapping = Player.PlayerInput->ActionMappings.AddDefaulted_GetRef();
	Mapping.ActionName = TEXT("Probe");
	Mapping.Key = EKeys::F11;
	// Input goes first to the component pushed last. Pushed before the respawn starts, this one
	// lies below whatever the screen adds and hears F11 only if nothing above takes it.
	Player.PushInputComponent(Below);

	SetConsoleVariable(TEXT("KRPlayerController.DebugStallPlayerRespawn"), TEXT("2"));
	// The probe must miss the key under the screen and get it afterwards: NumKeys is 0 then 1 in
	// the first round, 1 then 2 in the second. The second round begins without a new death and
	// shows that the screen can come and go again.
	for (int32 Death = 0; Death < 2; ++Death)
	{
		Player.StartRespawn();
		Advance(0.5);
		EXPECT_EQ(CountViewportWidgets(Player, TEXT("RespawnScreen")), 1);
		Keys.Tap(EKeys::F11);
		EXPECT_EQ(NumKeys, Death);

		ASSERT_TRUE(AdvanceUntil([&] { return !Player.IsRespawning(); }, 10.0));
		EXPECT_TRUE(Player.ControlledCharacterIsAliveAndWell() && Player.GetPawn() != Body.Get());
		EXPECT_EQ(CountViewportWidgets(Player, TEXT("RespawnScreen")), 0);
		Keys.Tap(EKeys::F11);
		EXPECT_EQ(NumKeys, Death + 1);
	}
}

TEST_F(FBuildingFixture, AJoiningPlayerSeesTheRespawnScreenUntilHeHasHisBody)
{
	SetConsoleVariable(TEXT("KRPlayerController.DebugStallPlayerRespawn"), TEXT("2"));
	FTestWorld& Server = Open();
	FTestWorld::FOptions Options;
	Options.bWaitForBody = false;
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"), Options);
	const AKRPlayerController& Player = *CastChecked<AKRPlayerController>(Client.GetPlayer());
	EXPECT_TRUE(AdvanceUntil([&] { return Player.GetPawn() != nullptr; }, 10.0));
	// Having a pawn is not the end of the respawn: the screen must stay until IsRespawning turns
	// false.
	EXPECT_EQ(CountViewportWidgets(Player, TEXT("RespawnScreen")), 1);
	const APawn* const Body = Player.GetPawn();
	ASSERT_TRUE(AdvanceUntil([&] { return !Player.IsRespawning(); }, 10.0));
	Advance(1.0);
	EXPECT_EQ(CountViewportWidgets(Player, TEXT("RespawnScreen")), 0);
	EXPECT_EQ(Player.GetPawn(), Body);
}

TEST_F(HUD, APanelThatWaitsForItsPawnSurvivesAGarbageCollection)
{
	// Held weakly, so that this pointer does not keep the class alive through the collection
	// below. The waiting HUD has to do that.
	const TWeakObjectPtr<UClass> Class = FContentClassBuilder(CreatePackage(TEXT("/Game/LatePanel")), TEXT("LatePanel_C"), UUserWidget::StaticClass()).Finish();
	APawn* const Pawn = Player.GetPawn();
	SetValue(Pawn, TEXT("mPlayerHUDClass"), TSoftClassPtr<UUserWidget>()); // Otherwise the body brings its own panel.
	// Without a possessed pawn the panel cannot be shown yet, so AddPawnHUD has to keep it until
	// Possess.
	Player.UnPossess();
	Display.AddPawnHUD(Class.Get(), Pawn);
	Advance(0.1);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	ASSERT_TRUE(Class.IsValid());
	Player.Possess(Pawn);
	Advance(0.1);
	EXPECT_TRUE(Display.GetPawnHUD()->IsA(Class.Get()));
}

TEST_F(HUD, AHUDThatArrivesAfterTheBodyHasThePanelOfTheBody)
{
	// ClientSetHUD destroys the present HUD and spawns another, so Display must not be used after
	// this line and the HUD is fetched from the player again.
	Player.ClientSetHUD(Display.GetClass());
	EXPECT_TRUE(Player.GetHUD<AKRHUD>()->GetPawnHUD());
}

TEST_F(HUD, SizesOnTheScreenBelongToSizesInTheWorld)
{
	Player.GetLocalPlayer()->ViewportClient->HeadlessViewportSize = FVector2D(800, 600);
	FVector Eye;
	FRotator Rotation;
	Player.GetPlayerViewPoint(Eye, Rotation);
	AActor* const Depot = SpawnBuilding(World, TEXT("Buildables/Build_Depot"), Eye + FVector(1000, 0, 0));
	// The depot stands 1000 units from the eye, so a radius of 1000 spans atan(1000 / 1000) = 45
	// degrees. With a field of view of 90 degrees the result would be 45 / 90 * 1000 = 500. The
	// second check turns the same pair around.
	const float PixelsOfHalfARightAngle = 45.f / Player.PlayerCameraManager->GetFOVAngle() * 1000.f;
	EXPECT_NEAR(Player.GetObjectScreenRadius(Depot, 1000.f), PixelsOfHalfARightAngle, 0.1f);
	EXPECT_NEAR(Player.GetScreenBasedObjectRadius(Depot, PixelsOfHalfARightAngle), 1000.f, 0.5f);
}

TEST_F(HUD, TheCheatBoardOpensAndClosesForAPlayerWithCheats)
{
	const auto CountBoards = [this] { return CountViewportWidgets(Player, TEXT("SKRCheatBoardWidget")); };
	// Without a cheat manager the toggle must do nothing.
	SetValue<TObjectPtr<UKRCheatManager>>(&Player, TEXT("mReplicatedCheatManager"), nullptr);
	Player.ToggleCheatBoard();
	EXPECT_EQ(CountBoards(), 0);

	Player.AddCheats(true);
	for (const bool bIsOpen : { true, false, true })
	{
		Player.ToggleCheatBoard();
		EXPECT_EQ(CountBoards(), int32(bIsOpen));
		EXPECT_EQ(Player.ShouldShowMouseCursor(), bIsOpen);
	}
}

TEST_F(HUD, ThePlayerIsAskedOnceBeforeAnOfflineSession)
{
	using enum EOfflineSessionPromptResult;
	TOptional<EOfflineSessionPromptResult> Answer;
	// Every delegate made here writes to the same Answer, which stays empty until one of them is
	// executed.
	const auto MakeDelegate = [&] { return FOnOfflineSessionPromptResult::CreateLambda([&](EOfflineSessionPromptResult Result) { Answer = Result; }); };
	UKRUISettings* const Settings = ChangeDefaults<UKRUISettings>();
	Settings->mCreateOfflineSessionPrompt = nullptr;
	Display.ShowSessionCreationFailurePopup(MakeDelegate());
	EXPECT_EQ(Answer, CreateOfflineSession) << "without a prompt, the player is only told";
	UKRBaseUI& UI = *Display.GetBaseUI();
	Advance(0.1);
	EXPECT_TRUE(UI.GetPopup());
	UI.ClosePopup();

	Answer.Reset();
	Settings->mCreateOfflineSessionPrompt = UTestOfflinePrompt::StaticClass();
	Display.ShowSessionCreationFailurePopup(MakeDelegate());
	// The second request comes while the first is pending. One Hide call below must then leave no
	// popup, so the requests may not stack.
	Display.ShowSessionCreationFailurePopup(MakeDelegate());
	Advance(0.1);
	EXPECT_TRUE(UI.GetPopup() && !Answer);
	Display.HideSessionCreationFailurePopup();
	Advance(0.1);
	EXPECT_FALSE(UI.GetPopup());

	Display.SetBaseUI(nullptr);
	Display.ShowSessionCreationFailurePopup(MakeDelegate());
	EXPECT_EQ(Answer, CreateOfflineSession) << "a prompt that nobody sees is never answered";
}

TEST_F(HUD, TheDebugOverlayShowsOnePageAtATime)
{
	UKRDebugOverlayWidget* const Overlay = CastChecked<UKRGameInstance>(World.GetGameInstance())->GetDebugOverlayWidget();
	ASSERT_TRUE(Overlay);
	Player.ConsoleCommand(TEXT("ToggleOptionsDebugOverlay"));
	EXPECT_TRUE(Overlay->IsInViewport());
	// Asking for another page switches the open overlay to it; asking for the page already shown
	// closes the overlay.
	Player.ConsoleCommand(TEXT("ToggleStatisticsDebugOverlay"));
	EXPECT_TRUE(Overlay->IsInViewport());
	EXPECT_EQ(Overlay->GetCurrentDebugOverlayType(), EDebugOverlayType::DOT_Statistics);
	Player.ConsoleCommand(TEXT("ToggleStatisticsDebugOverlay"));
	EXPECT_FALSE(Overlay->IsInViewport());
}

TEST_F(HUD, EachDebugCategoryDrawsItsSubsystemAndSomeReplaceTheEnginesText)
{
	SpawnBuilding(World, TEXT("Buildables/Build_Depot"));
	World->SpawnActor<APoolRoot>();
	struct FCase
	{
		const TCHAR* Category;
		const TCHAR* Text;
		bool bStandsAlone;
	};
	// Serves as the mark of the engine's own debug text. No time passes in the loop, so the pawn
	// stays at this location.
	const FString EngineText = TEXT("Location: ") + Player.GetPawn()->GetActorLocation().ToString();
	for (const auto& [Category, Text, bStandsAlone] : std::initializer_list<FCase>{
			 { TEXT("PipeNetworks"), TEXT("Pipe"), true },
			 { TEXT("Circuits"), TEXT("Number of circuits"), true },
			 { TEXT("Tracks"), TEXT(""), true },
			 { TEXT("Factory"), TEXT("Buildables: "), true },
			 { TEXT("Radiation"), TEXT("Radioactivity"), true },
			 { TEXT("ResourceSink"), TEXT("Coupons"), true },
			 { TEXT("AkAudioSources"), TEXT(""), true },
			 { TEXT("MapMarkers"), TEXT("Num Markers"), true },
			 { TEXT("CentralStorage"), TEXT("CentralStorage"), true },
			 { TEXT("Pooler"), TEXT("(PoolRoot)"), false },
			 { TEXT("TimeOfDay"), TEXT("Day"), false },
			 { TEXT("Respawning"), TEXT("<<<< RESPAWN DATA >>>>"), false },
			 { TEXT("NoSuchCategory"), TEXT(""), false },
		 })
	{
		// A fresh canvas has no strings from the case before.
		UCanvas* const Canvas = NewObject<UCanvas>();
		Display.SetCanvas(nullptr, Canvas);
		Player.ConsoleCommand(FString(TEXT("ShowDebug ")) + Category);
		Display.PostRender();
		// The command toggles its category, so the second call switches it off before the next
		// case.
		Player.ConsoleCommand(FString(TEXT("ShowDebug ")) + Category);
		const FString Drawn = FString::Join(Canvas->DisplayDebugManager.GetDrawnStrings(), TEXT("\n"));
		EXPECT_TRUE(Drawn.Contains(Text)) << testing::PrintToString(Category) << " drew " << testing::PrintToString(Drawn);
		EXPECT_EQ(Drawn.Contains(EngineText), !bStandsAlone) << testing::PrintToString(Category);
	}
}
