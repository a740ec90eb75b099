// What the controller does with its own keys.

#include "InputFixture.h"

#include "Camera/PlayerCameraManager.h"
#include "Components/BoxComponent.h"
#include "UI/KRHUD.h"
#include "UI/KRUISettings.h"

// Joins a client whose controller, character and game UI note their calls as words in one record
// on the controller, so a test can compare them in order. The controller and pawn classes must be
// set before Join, because the server creates both as the player enters.
class FControllerKeys : public FInputFixture
{
public:
	FControllerKeys()
	{
		AGameModeBase* GameMode = GetServer()->GetAuthGameMode();
		GameMode->PlayerControllerClass = LoadClass<APlayerController>(nullptr, TEXT("/InputTests/Controller.Controller_C"));
		GameMode->DefaultPawnClass = ARecordingCharacter::StaticClass();
		Join();

		GameUI = CreateWidget<UKRGameUI>(Player, LoadClass<UKRGameUI>(nullptr, TEXT("/InputTests/GameUI.GameUI_C")));
		Player->MyHUD = Player->GetWorld()->SpawnActor<AKRHUD>();
		SetValue(Player->MyHUD, TEXT("mGameUI"), TObjectPtr<UKRGameUI>(GameUI));
	}

	FString Calls() const { return CastChecked<ARecordingController>(Player)->Calls.Take(); }
	// Returns the words of this tap alone only if the record was empty before it, since Calls
	// takes all that has gathered.
	FString Tap(const FKey& Key, const TArray<FKey>& Modifiers = {})
	{
		Keys().Tap(Key, Modifiers);
		return Calls();
	}
	bool IsBound(const TCHAR* Context) { return Keys().GetSubsystem().HasMappingContext(ControllerContext(Context)); }

	UKRGameUI* GameUI = nullptr;
};

TEST_F(FControllerKeys, CallTheirHandlersOncePerPress)
{
	const TPair<FKey, const TCHAR*> Cases[] = { { EKeys::One, TEXT("Slot0") }, { EKeys::Zero, TEXT("Slot9") }, { EKeys::Enter, TEXT("Chat") },
		{ EKeys::M, TEXT("Map") }, { EKeys::Escape, TEXT("Pause") }, { EKeys::C, TEXT("Copy") }, { EKeys::C, TEXT("Copy") }, { EKeys::V, TEXT("Paste") },
		{ EKeys::Y, TEXT("") } };
	// Control stays down for all the cases, so the plain keys must work with it held too. Each key
	// is held for 0.2 seconds but may call once. C comes twice to show that a second press calls
	// again, and Y does nothing outside map marker mode.
	Keys().Press(EKeys::LeftControl);
	for (const auto& [Key, Expected] : Cases)
	{
		Keys().Press(Key);
		Advance(0.2);
		Keys().Release(Key);
		Advance(0.1);
		EXPECT_EQ(Calls(), Expected);
	}

	Keys().Press(EKeys::LeftAlt);
	// Turning the wheel up goes back a hotbar and turning it down goes on. Two notches in one move
	// still count as one step.
	for (const double Notches : { 1.0, -2.0 })
	{
		Keys().Move(EKeys::MouseWheelAxis, Notches);
		Advance(0.1);
	}
	EXPECT_EQ(Calls(), TEXT("Previous Next"));
}

TEST_F(FControllerKeys, WaitForThePauseMenuAndForDeath)
{
	GameUI->SetPauseMenuOpen(true);
	EXPECT_EQ(Tap(EKeys::Enter) + Tap(EKeys::M) + Tap(EKeys::P), TEXT(""));
	EXPECT_FALSE(Player->GetIsPhotoMode());
	Player->GetPawn<AKRCharacterPlayer>()->mMenuWasDeactivatedTickDelay = 30;
	EXPECT_EQ(Tap(EKeys::Escape), TEXT(""));

	Player->SetMappingContextBound(ControllerContext(TEXT("Dead")), true, 1000);
	EXPECT_EQ(Tap(EKeys::RightMouseButton), TEXT(""));
	// The same click that did nothing above respawns the player once there is no pawn.
	Player->SetPawn(nullptr);
	EXPECT_EQ(Tap(EKeys::RightMouseButton), TEXT("Respawn"));
}

TEST_F(FControllerKeys, WorkPhotoMode)
{
	Tap(EKeys::H);
	EXPECT_FALSE(Player->GetIsHiResPhotoMode());
	Tap(EKeys::P);
	Tap(EKeys::H);
	EXPECT_TRUE(Player->GetIsHiResPhotoMode());
	// The large turns stop at the widest view of 100 and the narrowest of 5. In between, 1.5
	// notches take the view from 100 to 98.
	for (const auto& [Notches, Expected] : { std::pair(-500.0, 100.f), std::pair(1.5, 98.f), std::pair(500.0, 5.f) })
	{
		Keys().Move(EKeys::MouseWheelAxis, Notches);
		Tick();
		EXPECT_EQ(Player->PlayerCameraManager->DefaultFOV, Expected);
	}
	EXPECT_EQ(Tap(EKeys::Escape), TEXT("")) << "the pause key only leaves photo mode";
	EXPECT_FALSE(Player->GetIsPhotoMode());

	FDisabledInputGate Gate;
	Gate.mPhotoMode = true;
	Player->SetDisabledInputGate(Gate);
	Tap(EKeys::P);
	EXPECT_FALSE(Player->GetIsPhotoMode());
}

TEST_F(FControllerKeys, HoldARadialMenuOpenAndFadeTheLookInputBackIn)
{
	Tap(EKeys::U);
	EXPECT_FALSE(GameUI->HasActiveInteractWidget());
	EXPECT_EQ(Player->GetLookInputFadeFactor(), 1.f) << "a tap does not delay the look input";
	Player->ResetIgnoreLookInput();

	Keys().Press(EKeys::Tilde);
	Advance(0.3);
	EXPECT_TRUE(GameUI->GetInteractWidgetOfClass(UHotbarMenu::StaticClass()));
	EXPECT_EQ(Tap(EKeys::PageUp), TEXT("Next"));
	EXPECT_EQ(Tap(EKeys::PageDown), TEXT("Previous"));
	Keys().Release(EKeys::Tilde);
	Tick(0.0125f);
	EXPECT_FALSE(GameUI->HasActiveInteractWidget() || IsBound(TEXT("HotbarRadialMenu")));
	EXPECT_TRUE(Player->IsLookInputIgnored()) << "the widgets give the look input back";

	// Small steps keep the timing fine. After the release the look input is still off at about
	// 0.16 seconds, at a quarter at about 0.26 and fully back at about 0.36.
	Advance(0.15, 0.0125f);
	EXPECT_EQ(Player->GetLookInputFadeFactor(), 0.f);
	Advance(0.1, 0.0125f);
	EXPECT_NEAR(Player->GetLookInputFadeFactor(), 0.25f, 0.001f);
	Advance(0.1);
	EXPECT_EQ(Player->GetLookInputFadeFactor(), 1.f);

	FDisabledInputGate Gate;
	Gate.mHotbar = true;
	Player->SetDisabledInputGate(Gate);
	Keys().Press(EKeys::Tilde);
	Advance(0.1);
	EXPECT_FALSE(GameUI->HasActiveInteractWidget());

	// Opening adds the mapping context and stops movement; closing must take back the context, the
	// widget and the hold on the look input.
	Player->CreateShortcutRadialMenu(nullptr, nullptr);
	EXPECT_TRUE(IsBound(TEXT("ShortcutRadialMenu")) && Player->IsMoveInputIgnored());
	Player->DestroyShortcutRadialMenu();
	EXPECT_FALSE(IsBound(TEXT("ShortcutRadialMenu")) || GameUI->HasActiveInteractWidget() || Player->IsLookInputIgnored());
}

TEST_F(FControllerKeys, LeaveThePlayerFreeToWalkIfTheShortcutMenuCannotOpen)
{
	SetValue(Player->MyHUD, TEXT("mGameUI"), TObjectPtr<UKRGameUI>());
	Player->CreateShortcutRadialMenu(nullptr, nullptr);
	EXPECT_FALSE(Player->IsMoveInputIgnored());
}

TEST_F(FControllerKeys, SendAPingForWhatThePlayerLooksAtUnlessAWidgetTakesTheKey)
{
	// The ping is a server call, so it is recorded by the server's copy of the controller and not
	// by the client's.
	FCallRecord& OnServer = CastChecked<ARecordingController>((*Server)->GetFirstPlayerController())->Calls;
	const auto Ping = [&]
	{
		Tap(EKeys::G);
		Advance(0.2);
		return OnServer.Take();
	};
	Player->SetControlRotation(FRotator(80.0, 0.0, 0.0));
	Advance(0.1);
	EXPECT_EQ(Ping(), TEXT("")) << "there is nothing in the sky";

	AActor* Roof = Player->GetWorld()->SpawnActor<AActor>();
	UBoxComponent* Box = NewObject<UBoxComponent>(Roof);
	Box->SetBoxExtent(FVector(50000.0, 50000.0, 100.0));
	Box->SetCollisionEnabled(ECollisionEnabled::QueryOnly);
	Box->SetCollisionResponseToAllChannels(ECR_Block);
	// The box is centred at 20100 and reaches 100 down, so the look upwards meets its underside at
	// 20000. It exists in the client's world, where the aim is traced.
	Box->SetWorldLocation(FVector(0.0, 0.0, 20100.0));
	Roof->SetRootComponent(Box);
	Box->RegisterComponent();
	EXPECT_EQ(Ping(), TEXT("PingAtHeight20000"));

	GameUI->PushWidget(CreateWidget<UKRInteractWidget>(Player, LoadClass<UKRInteractWidget>(nullptr, TEXT("/InputTests/PingEater.PingEater_C"))));
	EXPECT_EQ(Ping(), TEXT(""));
}

TEST_F(FControllerKeys, KeepMapMarkerModeWhileItsKeyIsHeldAndNoWindowOpens)
{
	ChangeDefaults<UKRUISettings>()->mAddMapMarkerWidget = UHandheldMenu::StaticClass();
	UKRInteractWidget* Dialog = CreateWidget<UHandheldMenu>(Player);
	GameUI->PushWidget(Dialog);
	// With a window already open, the key must not start the mode.
	Tap(EKeys::Z);
	EXPECT_FALSE(Player->IsInMapMarkerMode());
	GameUI->PopWidget(Dialog);

	for (const bool bOpensDialog : { false, true })
	{
		Keys().Press(EKeys::Z);
		Tick();
		EXPECT_EQ(Tap(EKeys::Y), TEXT("Marker"));
		EXPECT_TRUE(Player->IsInMapMarkerMode());
		// Pushing null opens nothing and keeps the mode. A real window ends it at once, although
		// the key is still down.
		GameUI->PushWidget(bOpensDialog ? Dialog : nullptr);
		EXPECT_EQ(Player->IsInMapMarkerMode(), !bOpensDialog);
		Keys().Release(EKeys::Z);
		Tick();
		EXPECT_FALSE(Player->IsInMapMarkerMode());
	}
}
