// From a key to a handler: contexts, triggers, the stack of components, tags, and the events that Slate sees first.

#include "InputFixture.h"

#include "AssetRegistry/AssetData.h"
#include "Framework/Application/SlateApplication.h"
#include "Input/KRBlueprintInputPreprocessor.h"
#include "Misc/ScopeExit.h"
#include "UObject/ContentFiles.h"

// Sends key presses, mouse moves and Slate events through a player controller and compares the
// handlers that were called, or the values they got, with a list. A test joins or plays alone,
// binds mapping contexts, attaches the shared Listener to actions and then mostly plays a script
// whose dots are frames. Taking the listener's record also empties it, so an expectation covers
// what has happened since the previous one. Contexts built here stay owned by the fixture, because
// scripts hold them by raw pointers.
class FKeys : public FInputFixture
{
public:
	/** Makes a context from pairs of a key and the name of a sample action. */
	UInputMappingContext* MakeContext(std::initializer_list<TPair<FKey, const TCHAR*>> Mappings)
	{
		UInputMappingContext* Context = NewObject<UInputMappingContext>();
		Contexts.Emplace(Context);
		for (const auto& [Key, Name] : Mappings)
		{
			Context->MapKey(Action(Name), Key);
		}
		return Context;
	}

	/** Plays a script: "+Key" presses, "-Key" releases, ">N" and "<N" bind and unbind a context of the list, and "." is a frame. */
	void Play(const FString& Script, const TArray<TPair<UInputMappingContext*, int32>>& Choices)
	{
		TArray<FString> Steps;
		// ParseIntoArray drops empty parts by default, so a step has at least one character for
		// the switch below, even where a script has two blanks in a row.
		Script.ParseIntoArray(Steps, TEXT(" "));
		for (const FString& Step : Steps)
		{
			const FString Rest = Step.Mid(1);
			switch (Step[0])
			{
			case '+': Keys().Press(*Rest); break;
			case '-': Keys().Release(*Rest); break;
			case '.': Tick(); break;
			// Any character other than '+', '-' and '.' ends up here, and only '>' binds. The
			// index is a single digit that must exist in Choices: in the first test ">1" binds the
			// second context with its priority 20.
			default: Player->SetMappingContextBound(Choices[Rest[0] - '0'].Key, Step[0] == '>', Choices[Rest[0] - '0'].Value); break;
			}
		}
	}

private:
	// The strong pointers keep the contexts from garbage collection, which does not see the raw
	// pointers in the callers' lists.
	TArray<TStrongObjectPtr<UInputMappingContext>> Contexts;
};

TEST_F(FKeys, ReachTheActionsOfTheContextsByPriority)
{
	Join();
	for (const TCHAR* Name : { TEXT("CheatsTeleport"), TEXT("CheatsToggleFly"), TEXT("CheatsToggleGhostFly"), TEXT("ClipboardCopy") })
	{
		Listen(Action(Name));
	}
	// Contexts 0 and 2 share the priority 10 and context 1 lies above them with 20. So F2 goes to
	// context 1 alone while that is bound, but triggers both actions when 0 and 2 are bound
	// together.
	const TArray<TPair<UInputMappingContext*, int32>> Choices = {
		{ MakeContext({ { EKeys::F2, TEXT("CheatsTeleport") }, { EKeys::C, TEXT("CheatsTeleport") }, { EKeys::RightShift, TEXT("CheatsToggleFly") } }), 10 },
		{ MakeContext({ { EKeys::F2, TEXT("CheatsToggleFly") } }), 20 },
		{ MakeContext({ { EKeys::F2, TEXT("CheatsToggleGhostFly") } }), 10 },
	};
	// A script stands beside the calls it must cause. In "+F2 . >0 . . -F2 . +F2 . -F2" the key is
	// already down when its context arrives, so the first press yields nothing and only the second
	// gives "+Teleport -Teleport".
	const TCHAR* const Cases[][2] = {
		{ TEXT("+F2 . -F2"), TEXT("") },
		{ TEXT(">0 +F2 . . . -F2"), TEXT("+Teleport -Teleport") },
		{ TEXT(">0 >1 +F2 . -F2"), TEXT("+ToggleFly -ToggleFly") },
		{ TEXT(">1 >0 +F2 . -F2 . <1 +F2 . -F2"), TEXT("+ToggleFly -ToggleFly +Teleport -Teleport") },
		{ TEXT(">0 >2 +F2 . -F2"), TEXT("+Teleport +ToggleGhostFly -Teleport -ToggleGhostFly") },
		// A key that is held while the contexts change
		{ TEXT("+F2 . >0 . . -F2 . +F2 . -F2"), TEXT("+Teleport -Teleport") },
		{ TEXT(">0 +F2 . >1 . . -F2"), TEXT("+Teleport -Teleport") },
		{ TEXT(">0 >1 +F2 . <1 . . -F2"), TEXT("+ToggleFly -ToggleFly") },
		{ TEXT(">0 +F2 . >2 . +RightShift . -RightShift . -F2"), TEXT("+Teleport +ToggleFly -ToggleFly -Teleport") },
		// Events between two frames
		{ TEXT(">0 +F2 -F2"), TEXT("+Teleport -Teleport") },
		{ TEXT(">0 +F2 . -F2 +F2 . . -F2"), TEXT("+Teleport -Teleport +Teleport -Teleport") },
		// A chord, whose action triggers again at the release
		{ TEXT(">0 +C . -C"), TEXT("+Teleport -Teleport") },
		{ TEXT(">0 +RightControl +C . . -RightControl . . . -C"), TEXT("+Copy +Copy -Copy") },
		{ TEXT(">0 +C . +LeftControl . . -C -LeftControl"), TEXT("+Teleport -Teleport") },
	};
	for (const auto& [Script, Expected] : Cases)
	{
		// The added frames let the last release take effect before the three contexts are unbound,
		// and the final frame lets the next case start without them. Contexts that the script
		// never bound are unbound too, which must do no harm.
		Play(FString(Script) + TEXT(" . . . <0 <1 <2 ."), Choices);
		// The group names are cut out to keep the table short: "+CheatsTeleport" is compared as
		// "+Teleport".
		EXPECT_EQ(Listener->Calls.Take().Replace(TEXT("Cheats"), TEXT("")).Replace(TEXT("Clipboard"), TEXT("")), Expected)
			<< testing::PrintToString(FString(Script));
	}
}

TEST_F(FKeys, MakeAxesAndHolds)
{
	Join();
	Player->SetMappingContextBound(CharacterContext(TEXT("Movement")), true, 0);
	Component().BindActionByTag(FKRGameplayTags::Input.PlayerMovement_MoveAxis, ETriggerEvent::Triggered, Listener.Get(), &UInputListener::OnValue);
	Play(TEXT("+W . +A . +S . -W -A -S . ."), {});
	// One value comes per frame with a key down: W gives (1, 0), W and A give (1, -1), and with S
	// added W and S cancel out, which leaves (0, -1). The frames after the releases add no value.
	EXPECT_EQ(Listener->Values, (TArray<FVector2D>{ FVector2D(1, 0), FVector2D(1, -1), FVector2D(0, -1) }));

	UInputAction* Charge = NewObject<UInputAction>(GetTransientPackage(), TEXT("IA_Charge"));
	UInputTriggerHold* Hold = NewObject<UInputTriggerHold>(Charge);
	// The half step keeps the threshold clear of a frame boundary. Two frames of holding fall
	// short of 2.5 and cancel the action, which is the "x" below. Four frames pass it in the
	// third, so the action triggers in the third and fourth and completes at the release.
	Hold->HoldTimeThreshold = 2.5f * DefaultStep;
	Charge->Triggers.Add(Hold);
	UInputMappingContext* Context = MakeContext({});
	Context->MapKey(Charge, EKeys::F2);
	Listen(Charge);
	Play(TEXT(">0 +F2 . . -F2 . +F2 . . . . -F2 ."), { { Context, 0 } });
	EXPECT_EQ(Listener->Calls.Take(), TEXT("xCharge +Charge +Charge -Charge"));
}

TEST_F(FKeys, InAPausedGameReachOnlyTheActionsThatAskForIt)
{
	PlayAlone();
	// The controller's own handlers for these actions must go, or Escape and Enter would also do
	// their normal work in the game.
	Component().ClearActionBindings();
	Listen(Action(TEXT("Pause")));
	Listen(Action(TEXT("Chat")));
	ASSERT_TRUE(Player->SetPause(true));
	// Both keys go down during the pause, but Enter is left down on purpose for the second half of
	// the test.
	Play(TEXT("+Escape +Enter . -Escape ."), {});
	EXPECT_EQ(Listener->Calls.Take(), TEXT("+Pause -Pause"));

	Player->SetPause(false);
	// The first two frames run with Enter still held from the pause and must not trigger Chat. It
	// counts again once it has been released and pressed anew.
	Play(TEXT(". . -Enter . +Enter . -Enter ."), {});
	EXPECT_EQ(Listener->Calls.Take(), TEXT("+Chat -Chat")) << "only the press after the pause counts";
}

TEST_F(FKeys, SmoothTheMouseOnlyIfThePlayerWantsIt)
{
	Join();
	Player->SetMappingContextBound(CharacterContext(TEXT("Camera")), true, 0);
	Component().BindAction(Action(TEXT("LookAxis")), ETriggerEvent::Triggered, Listener.Get(), &UInputListener::OnValue);
	Player->PlayerInput->SetMouseSensitivity(1.f, 2.f);
	for (const bool bSmooth : { true, false })
	{
		UserSettings().SetBoolOptionValue(TEXT("KR.EnableMouseSmoothing"), bSmooth);
		UserSettings().ApplyChanges();
		Keys().Move(EKeys::Mouse2D, 6.0, 1.0);
		Keys().Move(EKeys::MouseX, 2.0);
		// This is long enough for a smoothed movement to be spread over its frames before the
		// setting changes.
		Advance(0.2);
	}
	// The two moves add up to 8 in X and 1 in Y. The sensitivity of 2 doubles Y and its sign
	// turns, which makes (8, -2). With smoothing this arrives as two halves of (4, -1), without it
	// in one piece.
	EXPECT_EQ(Listener->Values, (TArray<FVector2D>{ FVector2D(4, -1), FVector2D(4, -1), FVector2D(8, -2) }));
}

TEST_F(FKeys, BindAChildWithItsParentAndKeepAnOldPriority)
{
	Join();
	const UInputMappingContext* Child = ControllerContext(TEXT("Hotbar"));
	int32 Priority = 0;
	Player->SetMappingContextBound(ControllerContext(TEXT("Controller")), true, 5);
	EXPECT_TRUE(Keys().GetSubsystem().HasMappingContext(Child, Priority));
	// The call above asked for 5, yet the child reports 999. A child that is already bound keeps
	// its priority, and the same call gives 5 only after the unbinding below.
	EXPECT_EQ(Priority, 999);

	Player->SetMappingContextBound(ControllerContext(TEXT("Controller")), false, 0);
	EXPECT_FALSE(Keys().GetSubsystem().HasMappingContext(Child));
	Player->SetMappingContextBound(ControllerContext(TEXT("Controller")), true, 5);
	// The result needs no check of its own: if the child were not bound, Priority could not read 5
	// afterwards.
	Keys().GetSubsystem().HasMappingContext(Child, Priority);
	EXPECT_EQ(Priority, 5);
}

TEST_F(FKeys, GoDownTheStackUntilAComponentBlocksAndSurviveChangesByHandlers)
{
	Join();
	const UInputAction* Teleport = Action(TEXT("CheatsTeleport"));
	Player->SetMappingContextBound(MakeContext({ { EKeys::F2, TEXT("CheatsTeleport") } }), true, 0);
	TArray<TStrongObjectPtr<UInputListener>> Handlers;
	const auto Bind = [&](AActor* Actor, const TCHAR* Name) -> UInputListener&
	{
		// Handlers owns the listeners for the length of the test. Bind returns a reference to the
		// object and not to the array slot, so First and Second stay valid when the array grows.
		UInputListener* Handler = Handlers.Emplace_GetRef(NewObject<UInputListener>()).Get();
		// All handlers write into the one record of Listener, which makes their order across
		// different actors visible as a single text.
		Handler->Callback = [this, Name] { Listener->Calls.Add(Name); };
		CastChecked<UEnhancedInputComponent>(Actor->InputComponent)->BindAction(Teleport, ETriggerEvent::Started, Handler, &UInputListener::OnCall);
		return *Handler;
	};
	const auto Tap = [this]
	{
		Keys().Tap(EKeys::F2);
		return Listener->Calls.Take();
	};

	AActor* High = Player->GetWorld()->SpawnActor<AActor>();
	AActor* Low = Player->GetWorld()->SpawnActor<AActor>();
	// EnableInput copies this priority into the input component it creates, so it has to be set
	// first. Bind also needs that component to exist.
	High->InputPriority = 1;
	High->EnableInput(Player);
	Low->EnableInput(Player);
	Bind(Player->GetPawn(), TEXT("Pawn"));
	UInputListener& First = Bind(Player, TEXT("First"));
	UInputListener& Second = Bind(Player, TEXT("Second"));
	Bind(Low, TEXT("Low"));
	Bind(High, TEXT("High"));
	// High comes first through its priority. The actors that enabled input come before the
	// controller, the controller's two handlers run in the order of their binding, and the pawn is
	// last.
	EXPECT_EQ(Tap(), TEXT("High Low First Second Pawn"));

	// A blocking component still runs its own handlers. Only those below it in the stack are cut
	// off.
	Low->InputComponent->bBlockInput = true;
	EXPECT_EQ(Tap(), TEXT("High Low"));
	Low->DisableInput(Player);
	High->Destroy();
	Player->GetPawn()->DisableInput(Player);
	EXPECT_EQ(Tap(), TEXT("First Second"));

	// The handler changes the list of bindings while that list is being worked through. Second
	// must not run any more in the same tap, and Third must not run before the next one.
	First.Callback = [&]
	{
		Player->ClearActionBindingsForObject(&First);
		Player->ClearActionBindingsForObject(&Second);
		Bind(Player, TEXT("Third"));
	};
	EXPECT_EQ(Tap(), TEXT(""));
	EXPECT_EQ(Tap(), TEXT("Third"));
	// Handlers still holds this object, so what is tested is a listener that is marked as garbage
	// while its binding remains.
	Handlers.Last()->MarkAsGarbage();
	EXPECT_EQ(Tap(), TEXT(""));

	FKRRuntimeInputActionDelegate Delegate;
	Delegate.BindDynamic(Listener.Get(), &UInputListener::OnScriptEvent);
	// This is the route for script delegates. The handler records the bare asset name, and binding
	// to Completed gives one call per tap.
	Player->BindToAction(Teleport, ETriggerEvent::Completed, Delegate);
	EXPECT_EQ(Tap(), TEXT("IA_CheatsTeleport"));
}

TEST_F(FKeys, OfOneClientReachOnlyItsOwnController)
{
	const FLogLines Log(TEXT("LogInput"));
	Join(TEXT("?Name=Ada"));
	// The next Join replaces Player, so the first controller has to be kept here.
	AKRPlayerController* Ada = Player;
	Join(TEXT("?Name=Bo"));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << "each tag of the controller has an action";

	EXPECT_EQ(Ada->ConsoleCommand(TEXT("PressKey P")), TEXT(""));
	Ada->ConsoleCommand(TEXT("ReleaseKey P"));
	Ada->ConsoleCommand(TEXT("PressKey NoSuchKey"));
	Advance(0.2);
	EXPECT_TRUE(Ada->GetIsPhotoMode());
	EXPECT_FALSE(Player->GetIsPhotoMode());
	EXPECT_TRUE(Log.Contains(TEXT("There is no key named \"NoSuchKey\"")));

	Keys().Inject(FKRGameplayTags::Input.PlayerActions_TogglePhotoMode);
	Advance(0.2);
	// The injected action belongs to the last player who joined. Ada's photo mode must stay on,
	// since a second toggle would have switched it off.
	EXPECT_TRUE(Ada->GetIsPhotoMode() && Player->GetIsPhotoMode());

	Server->Join(TEXT("?Name=Cy"));
	for (FConstPlayerControllerIterator It = (*Server)->GetPlayerControllerIterator(); It; ++It)
	{
		EXPECT_FALSE((*It)->PlayerInput || (*It)->InputComponent || (*It)->GetPawn()->InputComponent) << "a dedicated server binds nothing";
	}
}

TEST_F(FKeys, AreReleasedWhenOnlySlateSawTheRelease)
{
	FSlateApplication::Create();
	// Slate is shut down on each way out of the test, also after a failed assertion.
	ON_SCOPE_EXIT { FSlateApplication::Shutdown(); };
	FSlateApplication& Slate = FSlateApplication::Get();
	Join();
	Player->SetMappingContextBound(MakeContext({ { EKeys::F2, TEXT("CheatsTeleport") } }), true, 0);
	Listen(Action(TEXT("CheatsTeleport")));
	const FLogLines Log(TEXT("LogInput"));
	Slate.ClearKeyboardFocus(); // The game does not get the events of Slate, as if a widget had them.

	Play(TEXT("+F2 +LeftMouseButton ."), {});
	// The release and the new press reach Slate within one frame, so the key counts as held and no
	// release may be simulated.
	Slate.ProcessKeyUpEvent(FKeyEvent(EKeys::F2));
	Slate.ProcessKeyDownEvent(FKeyEvent(EKeys::F2));
	Advance(0.1);
	EXPECT_EQ(Listener->Calls.Take(), TEXT("+CheatsTeleport")) << "pressed again within the frame";

	// Now Slate alone sees both releases. The next frame must release the two keys in the game,
	// which logs one line for each.
	Slate.ProcessKeyUpEvent(FKeyEvent(EKeys::F2));
	Slate.ProcessMouseButtonUpEvent(FPointerEvent(EKeys::LeftMouseButton));
	Advance(0.1);
	EXPECT_EQ(Listener->Calls.Take(), TEXT("-CheatsTeleport"));
	EXPECT_FALSE(Player->IsInputKeyDown(EKeys::LeftMouseButton));
	EXPECT_EQ(Log.Count(TEXT("UKRPlayerInput simulated released key")), 2);

	Play(TEXT("+F2 . -F2"), {});
	Slate.ProcessKeyUpEvent(FKeyEvent(EKeys::F2));
	Advance(0.1);
	EXPECT_EQ(Log.Count(TEXT("UKRPlayerInput simulated released key")), 2) << "the game has seen this release itself";

	Play(TEXT("+RightMouseButton +MiddleMouseButton ."), {});
	UKRPlayerInput::Get(Player)->FlushMouseKeys();
	EXPECT_FALSE(Player->IsInputKeyDown(EKeys::RightMouseButton));
	// The middle button stays down through this flush, so the dump below still has its value of 1
	// to print.
	EXPECT_TRUE(Player->IsInputKeyDown(EKeys::MiddleMouseButton));
	UKRPlayerInput::Get(Player)->DumpKeyStates();
	EXPECT_TRUE(Log.Contains(TEXT("MiddleMouseButton - 1 (X=1.000 Y=0.000 Z=0.000)")));

	UObject* Eater = NewObject<UObject>(Player, LoadClass<UObject>(nullptr, TEXT("/InputTests/KeyEater.KeyEater_C")));
	UKRPlayerInput::AddBlueprintInputPreprocessor(Player, Eater);
	// Nothing has the focus, so an event is reported as handled only if a preprocessor takes it.
	// This one takes Escape but lets Enter pass, and after its removal Escape passes as well.
	EXPECT_TRUE(Slate.ProcessKeyDownEvent(FKeyEvent(EKeys::Escape)));
	EXPECT_FALSE(Slate.ProcessKeyDownEvent(FKeyEvent(EKeys::Enter)));
	UKRPlayerInput::RemoveBlueprintInputPreprocessor(Player, Eater);
	EXPECT_FALSE(Slate.ProcessKeyDownEvent(FKeyEvent(EKeys::Escape)));

	// While the device type is forced, gamepad events are swallowed before they go further. The
	// order of the values leaves the variable at 0.
	for (const bool bForced : { true, false })
	{
		SetConsoleVariable(TEXT("kr.ForceMouseAndKeyboardDeviceType"), bForced ? TEXT("1") : TEXT("0"));
		EXPECT_EQ(Slate.ProcessKeyDownEvent(FKeyEvent(EKeys::Gamepad_DPad_Up)), bForced);
		EXPECT_EQ(Slate.ProcessAnalogInputEvent(FAnalogInputEvent(EKeys::Gamepad_LeftX, 1.f)), bForced);
	}
}

TEST_F(FKeys, TagsWithoutAnActionBindNothingAndAreLoud)
{
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/Input/")), 0);
	Join();
	const FGameplayTag Jump = FKRGameplayTags::Input.PlayerMovement_Jump;
	EXPECT_EQ(FTestKeys::FindAction(Jump), Action(TEXT("Jump")));
	for (FInputActionTagBinding& Binding : ChangeDefaults<UKRInputSettings>()->mInputActionTagBindings)
	{
		// Only the entry for Jump is led to an asset that does not exist. The others keep their
		// paths.
		Binding.ObjectPath = Binding.GameplayTag == Jump ? FSoftObjectPath(TEXT("/Game/Gone.IA_Jump")) : Binding.ObjectPath;
	}

	// The log opens after the join and the first lookup, so the errors counted below come from the
	// three calls in the loop.
	const FLogLines Log;
	const int32 NumBindings = Component().GetActionEventBindings().Num();
	// These are three ways to have no action: an empty tag, a parent tag, and a tag whose asset
	// cannot be loaded.
	for (const FGameplayTag& Tag : { FGameplayTag(), Jump.RequestDirectParent(), Jump })
	{
		Component().BindActionByTag(Tag, ETriggerEvent::Triggered, Listener.Get(), &UInputListener::OnCall);
	}
	EXPECT_EQ(Component().GetActionEventBindings().Num(), NumBindings);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 5);
	EXPECT_TRUE(Log.Contains(TEXT("Input Action asset not found: \"IA_Jump\" - \"/Game/Gone.IA_Jump\".")));
	EXPECT_TRUE(GEngine->OnScreenDebugMessageExists(reinterpret_cast<UPTRINT>(&Component())));
}

TEST_F(FKeys, TagTableFollowsTheAssetRegistry)
{
	UKRInputSettings& Settings = *ChangeDefaults<UKRInputSettings>();
	const FGameplayTag Jump = FKRGameplayTags::Input.PlayerMovement_Jump;
	const FTopLevelAssetPath ActionClass = UInputAction::StaticClass()->GetClassPathName();
	Settings.RefreshInputActionBindingArray();
	const int32 Num = Settings.mInputActionTagBindings.Num();

	Settings.OnAssetAdded(FAssetData(TEXT("/Game/Elsewhere"), TEXT("IA_Jump"), ActionClass));
	Settings.OnAssetAdded(FAssetData(TEXT("/Game/Elsewhere"), TEXT("A_Texture"), UObject::StaticClass()->GetClassPathName()));
	Settings.OnAssetAdded(FAssetData(TEXT("/Game/Elsewhere"), TEXT("a_First"), ActionClass));
	// Of the three assets only a_First is new: the table already knows the name IA_Jump, and the
	// second asset has the wrong class. a_First is expected at index 0 although a comparison by
	// character code would put its small letter behind IA_Jump.
	EXPECT_EQ(Settings.mInputActionTagBindings.Num(), Num + 1);
	EXPECT_EQ(Settings.mInputActionTagBindings[0].BindingName, TEXT("a_First"));

	for (FInputActionTagBinding& Binding : Settings.mInputActionTagBindings)
	{
		// All paths now lead nowhere while the names stay. The refresh must find the assets again
		// by name, and it drops a_First, which the registry does not know.
		Binding.ObjectPath = FSoftObjectPath(TEXT("/Game/Old.") + Binding.BindingName.ToString());
	}
	Settings.RefreshInputActionBindingArray();
	EXPECT_EQ(Settings.mInputActionTagBindings.Num(), Num);
	EXPECT_EQ(Settings.GetInputActionForTag(Jump), Action(TEXT("Jump"))) << "a moved asset keeps its tag";

	// Unlike the move above, a removal deletes the entry together with its tag. Adding the asset
	// again restores the count but not the tag.
	Settings.OnAssetRemoved(FAssetData(Action(TEXT("Jump"))));
	Settings.OnAssetAdded(FAssetData(Action(TEXT("Jump"))));
	EXPECT_EQ(Settings.mInputActionTagBindings.Num(), Num);
	EXPECT_EQ(Settings.GetInputActionForTag(Jump), nullptr) << "a removed asset loses its tag";
}
