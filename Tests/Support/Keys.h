#pragma once

#include "Engine/LocalPlayer.h"
#include "EnhancedInputSubsystems.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerInput.h"
#include "InputAction.h"
#include "Settings/KRInputSettings.h"
#include "WorldFixture.h"

/** The keyboard and mouse of one local player. What a test does here takes effect in the next frame. */
class FTestKeys
{
public:
	FTestKeys(FWorldFixture& InFixture, APlayerController* InPlayer)
		: Fixture(InFixture)
		, Player(*InPlayer)
	{}

	void Press(const FKey& Key) const { Player.InputKey({ Key, IE_Pressed }); }
	void Release(const FKey& Key) const { Player.InputKey({ Key, IE_Released }); }
	/** Moves the mouse or its wheel, or sets a stick. */
	void Move(const FKey& Axis, double X, double Y = 0.0) const { Player.InputKey({ Axis, IE_Axis, FVector(X, Y, 0.0) }); }

	/** Holds the key with its modifiers for one frame, and lets two more frames pass, so that all its events have been raised. */
	void Tap(const FKey& Key, TArray<FKey> Modifiers = {}) const
	{
		Modifiers.Add(Key);
		for (const FKey& Each : Modifiers)
		{
			Press(Each);
		}
		Fixture.Tick();
		for (const FKey& Each : Modifiers)
		{
			Release(Each);
		}
		Fixture.Tick();
		Fixture.Tick();
	}

	/** Gives the action of a tag a value for one frame, whatever its keys are and whether or not a context maps it. */
	void Inject(const FGameplayTag& Tag, FInputActionValue Value = true) const { GetSubsystem().InjectInputForAction(FindAction(Tag), Value); }
	/** Gives the action a value in every frame, until LetGo. */
	void Hold(const FGameplayTag& Tag, FInputActionValue Value = true) const { GetSubsystem().StartContinuousInputInjectionForAction(FindAction(Tag), Value); }
	void LetGo(const FGameplayTag& Tag) const { GetSubsystem().StopContinuousInputInjectionForAction(FindAction(Tag)); }

	UEnhancedInputLocalPlayerSubsystem& GetSubsystem() const { return *Player.GetLocalPlayer()->GetSubsystem<UEnhancedInputLocalPlayerSubsystem>(); }
	static UInputAction* FindAction(const FGameplayTag& Tag) { return GetDefault<UKRInputSettings>()->GetInputActionForTag(Tag); }

private:
	FWorldFixture& Fixture;
	APlayerController& Player;
};
