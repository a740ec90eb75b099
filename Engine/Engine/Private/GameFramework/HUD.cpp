/*
 * Draws the HUD of one player and, on request, debug text about the actor that player is viewing.
 * SetCanvas supplies the canvases, and PostRender then draws the normal HUD and the debug text
 * under separate flags. The text comes from the view target's DisplayDebug; a pawn adds its own
 * lines, then passes the same cursor on to its controller.
 */
#include "GameFramework/HUD.h"

#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(HUD)

AHUD::AHUD(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, bShowHUD(true)
	, bShowDebugInfo(false)
{
	PrimaryActorTick.TickGroup = TG_DuringPhysics;
	PrimaryActorTick.bCanEverTick = true;
	bHidden = true;
	SetCanBeDamaged(false);
}

void AHUD::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	PlayerOwner = Cast<APlayerController>(GetOwner());
}

APawn* AHUD::GetOwningPawn() const { return PlayerOwner ? PlayerOwner->GetPawn() : nullptr; }

void AHUD::ShowDebug(FName DebugType)
{
	// No name flips the whole display but keeps the list of types. If the display is hidden while
	// a type is still listed, naming that type shows it again instead of removing it.
	if (DebugType.IsNone())
	{
		bShowDebugInfo = !bShowDebugInfo;
		return;
	}
	const bool bWasShown = bShowDebugInfo && DebugDisplay.Contains(DebugType);
	if (bWasShown)
	{
		DebugDisplay.Remove(DebugType);
	}
	else
	{
		DebugDisplay.AddUnique(DebugType);
	}
	bShowDebugInfo = !DebugDisplay.IsEmpty();
}

void AHUD::SetCanvas(UCanvas* InCanvas, UCanvas* InDebugCanvas)
{
	Canvas = InCanvas;
	DebugCanvas = InDebugCanvas;
}

void AHUD::PostRender()
{
	if (bShowHUD)
	{
		DrawHUD();
	}
	if (bShowDebugInfo)
	{
		float LineHeight = 12.f;
		float Y = 50.f;
		ShowDebugInfo(LineHeight, Y);
	}
}

void AHUD::ShowDebugInfo(float& YL, float& YPos)
{
	AActor* const Target = PlayerOwner ? PlayerOwner->GetViewTarget() : nullptr;
	if (Target && DebugCanvas)
	{
		Target->DisplayDebug(DebugCanvas, FDebugDisplayInfo(DebugDisplay, ToggledDebugCategories), YL, YPos);
	}
}

void AActor::DisplayDebug(UCanvas* Canvas, const FDebugDisplayInfo& DebugDisplay, float& YL, float& YPos)
{
	FDisplayDebugManager& Display = Canvas->DisplayDebugManager;
	Display.SetDrawColor(FColor::White);
	Display.DrawString(FString::Printf(TEXT("%s (%s)"), *GetName(), *GetClass()->GetName()));
	Display.DrawString(FString::Printf(TEXT("Location: %s Rotation: %s"), *GetActorLocation().ToString(), *GetActorRotation().ToString()));
	// Moves the cursor past the two lines above: with a line height of 12, a start of 50 becomes
	// 74.
	YPos += 2.f * YL;
}

void APawn::DisplayDebug(UCanvas* Canvas, const FDebugDisplayInfo& DebugDisplay, float& YL, float& YPos)
{
	Super::DisplayDebug(Canvas, DebugDisplay, YL, YPos);
	if (Controller)
	{
		Controller->DisplayDebug(Canvas, DebugDisplay, YL, YPos);
	}
}
