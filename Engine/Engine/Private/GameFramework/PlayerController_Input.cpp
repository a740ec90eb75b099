/*
 * Collects the input components that want input and hands them to PlayerInput. InitInputSystem
 * creates that object for a local player; in each player tick ProcessPlayerInput builds the stack
 * anew and lets PlayerInput evaluate it. Components pushed by hand stay in CurrentInputStack
 * between ticks.
 */
#include "GameFramework/PlayerController.h"

#include "Components/InputComponent.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerInput.h"

void APlayerController::InitInputSystem()
{
	if (!GetLocalPlayer() || PlayerInput)
	{
		return;
	}
	PlayerInput = NewObject<UPlayerInput>(this, OverridePlayerInputClass ? *OverridePlayerInputClass : UInputSettings::GetDefaultPlayerInputClass());
	SetupInputComponent();
}

void APlayerController::SetupInputComponent()
{
	if (!InputComponent)
	{
		InputComponent = NewObject<UInputComponent>(this, UInputSettings::GetDefaultInputComponentClass());
		InputComponent->RegisterComponent();
	}
}

bool APlayerController::InputKey(const FInputKeyParams& Params) { return PlayerInput && PlayerInput->InputKey(Params); }

bool APlayerController::IsInputKeyDown(const FKey& Key) const { return PlayerInput && PlayerInput->IsPressed(Key); }

void APlayerController::FlushPressedKeys()
{
	if (PlayerInput)
	{
		PlayerInput->FlushPressedKeys();
	}
}

void APlayerController::EnableInput(APlayerController* PlayerController)
{
	if (!PlayerController || PlayerController == this)
	{
		bInputEnabled = true;
	}
}

void APlayerController::DisableInput(APlayerController* PlayerController)
{
	if (!PlayerController || PlayerController == this)
	{
		bInputEnabled = false;
	}
}

void APlayerController::PushInputComponent(UInputComponent* Input)
{
	if (Input)
	{
		// Removed first, so pushing a component again moves it instead of listing it twice. With
		// priorities 0, 1 and 5 in the stack, a new 1 goes above the old 1 and below the 5, at
		// index 2.
		PopInputComponent(Input);
		int32 Index = CurrentInputStack.Num();
		while (Index > 0 && CurrentInputStack[Index - 1].IsValid() && CurrentInputStack[Index - 1]->Priority > Input->Priority)
		{
			--Index;
		}
		CurrentInputStack.Insert(Input, Index);
	}
}

bool APlayerController::PopInputComponent(UInputComponent* Input) { return Input && CurrentInputStack.Remove(Input) > 0; }

void APlayerController::BuildInputStack(TArray<UInputComponent*>& InputStack)
{
	// PlayerInput reads the stack from its end, so precedence is the reverse of the order here:
	// pushed components, then the controller, then the pawn.
	const APawn* const ControlledPawn = GetPawnOrSpectator();
	if (ControlledPawn && ControlledPawn->InputEnabled() && ControlledPawn->InputComponent)
	{
		InputStack.Add(ControlledPawn->InputComponent);
	}
	if (InputEnabled() && InputComponent)
	{
		InputStack.Add(InputComponent);
	}
	CurrentInputStack.RemoveAll([](const TWeakObjectPtr<UInputComponent>& Pushed) { return !Pushed.IsValid(); });
	for (const TWeakObjectPtr<UInputComponent>& Pushed : CurrentInputStack)
	{
		// A pushed component that is already listed, such as the pawn's, keeps its lower place.
		InputStack.AddUnique(Pushed.Get());
	}
}

void APlayerController::ProcessPlayerInput(const float DeltaTime, const bool bGamePaused)
{
	if (PlayerInput)
	{
		TArray<UInputComponent*> InputStack;
		BuildInputStack(InputStack);
		PlayerInput->ProcessInputStack(InputStack, DeltaTime, bGamePaused);
	}
}
