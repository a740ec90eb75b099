#include "Player/KRPlayerController.h"

#include "Camera/PlayerCameraManager.h"
#include "CameraAnimationCameraModifier.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRCharacterBase.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerHotbar.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

void AKRPlayerController::PlayerTick( float deltaTime )
{
	Super::PlayerTick( deltaTime );
	// TODO(Player): the wind sound, the speed event and the view point broadcast.
	if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->UpdateActiveHotbar( this );
	}
	if( mIsInMapMarkerMode )
	{
		UpdateHoveredMapMarker();
	}
	mLookInputFadeTime = FMath::Max( mLookInputFadeTime - deltaTime, 0.f );
}

UKRGameUI* AKRPlayerController::GetGameUI() const
{
	const AKRHUD* const HUD = GetHUD<AKRHUD>();
	UE_CLOG( !HUD, LogGame, Warning, TEXT( "AKRPlayerController::GetGameUI - Can't get the HUD!" ) );
	return HUD ? HUD->GetGameUI() : nullptr;
}

bool AKRPlayerController::IsPauseMenuOpen() const
{
	const UKRGameUI* const GameUI = GetGameUI();
	return GameUI && GameUI->IsPauseMenuOpen();
}

UKRInteractWidget* AKRPlayerController::FindOpenWidget( TSubclassOf<UKRInteractWidget> widgetClass ) const
{
	const UKRGameUI* const GameUI = GetGameUI();
	return GameUI ? GameUI->GetInteractWidgetOfClass( widgetClass ) : nullptr;
}

void AKRPlayerController::EnablePhotoMode( bool isEnabled )
{
	mIsPhotoMode = isEnabled;
	SetMappingContextBound( mMappingContextPhotoMode, isEnabled, MODE_CONTEXT_PRIORITY );
	if( AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>() )
	{
		PlayerCharacter->OnPhotoModeToggled( isEnabled );
	}
	// TODO(Player): tell the HUD and the instructions widget, disable the other inputs, and reset the field of view.
}

void AKRPlayerController::UpdateCameraManagerDefaultFOV()
{
	if( PlayerCameraManager )
	{
		PlayerCameraManager->DefaultFOV = mIsPhotoMode ? mPhotoModeFOV : mFOV;
	}
}

void AKRPlayerController::ClientPlayCameraAnimationSequence_Implementation( UCameraAnimationSequence* animToPlay, float scale, float rate, float blendInTime,
	float blendOutTime, bool loop, bool randomStartTime, ECameraShakePlaySpace space, FRotator customPlaySpace )
{
	UCameraAnimationCameraModifier* const Modifier = UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController( this );
	if( !Modifier )
	{
		return;
	}
	FCameraAnimationParams Params;
	Params.Scale = scale;
	Params.PlayRate = rate;
	Params.EaseInDuration = blendInTime;
	Params.EaseOutDuration = blendOutTime;
	Params.bLoop = loop;
	Params.bRandomStartTime = randomStartTime;
	Params.UserPlaySpaceRot = customPlaySpace;
	if( space == ECameraShakePlaySpace::UserDefined )
	{
		Params.PlaySpace = ECameraAnimationPlaySpace::UserDefined;
	}
	else if( space == ECameraShakePlaySpace::World )
	{
		Params.PlaySpace = ECameraAnimationPlaySpace::World;
	}
	Modifier->PlayCameraAnimation( animToPlay, Params );
}

float AKRPlayerController::GetScreenBasedObjectRadius( AActor* actor, float screenRadius ) const
{
	FVector2D ViewportSize = FVector2D::ZeroVector;
	if( GetLocalPlayer() && GetLocalPlayer()->ViewportClient )
	{
		GetLocalPlayer()->ViewportClient->GetViewportSize( ViewportSize );
	}
	const double Diagonal = ViewportSize.Size();
	if( !actor || !PlayerCameraManager || Diagonal <= 0.0 )
	{
		return 0.f;
	}
	FVector ViewLocation;
	FRotator ViewRotation;
	GetPlayerViewPoint( ViewLocation, ViewRotation );
	const double RadiansPerPixel = FMath::DegreesToRadians( PlayerCameraManager->GetFOVAngle() ) / Diagonal;
	return float( FMath::Tan( screenRadius * RadiansPerPixel ) * FVector::Dist( ViewLocation, actor->GetActorLocation() ) );
}
