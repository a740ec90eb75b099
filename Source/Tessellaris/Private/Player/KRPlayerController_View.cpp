#include "Player/KRPlayerController.h"

#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterBase.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Map/KRMapManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

void AKRPlayerController::PlayerTick( float deltaTime )
{
	Super::PlayerTick( deltaTime );
	// TODO(Player): the wind sound, the speed event, the active shortcuts, the view point broadcast and the hovered map marker.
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

void AKRPlayerController::TraceLocationForPing( FHitResult& out_hit ) const
{
	constexpr double Range = 100000.0;
	FVector Location;
	FRotator Rotation;
	GetPlayerViewPoint( Location, Rotation );

	FCollisionQueryParams Parameters;
	Parameters.AddIgnoredActor( this );
	Parameters.AddIgnoredActor( GetControlledCharacter() );
	Parameters.AddIgnoredActor( GetPawn() );
	Parameters.AddIgnoredActor( GetViewTarget() );
	GetWorld()->LineTraceSingleByChannel( out_hit, Location, Location + Rotation.Vector() * Range, ECC_GameTraceChannel6, Parameters );
}

void AKRPlayerController::Server_SpawnAttentionPingActor_Implementation( FVector location, FVector normal )
{
	// TODO(Player): spawn the attention ping.
}

void AKRPlayerController::EnterMapMarkerMode()
{
	mIsInMapMarkerMode = true;
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SetMapMarkerComponentsVisible( true );
	}
}

void AKRPlayerController::ExitMapMarkerMode()
{
	mIsInMapMarkerMode = false;
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SetMapMarkerComponentsVisible( false );
		MapManager->ClearHoveredMapMarker();
	}
}

void AKRPlayerController::EnablePhotoMode( bool isEnabled )
{
	mIsPhotoMode = isEnabled;
	SetMappingContextBound( mMappingContextPhotoMode, isEnabled, MODE_CONTEXT_PRIORITY );
	// TODO(Player): tell the HUD, the character and the instructions widget, disable the other inputs, and reset the field of view.
}

void AKRPlayerController::UpdateCameraManagerDefaultFOV()
{
	if( PlayerCameraManager )
	{
		PlayerCameraManager->DefaultFOV = mIsPhotoMode ? mPhotoModeFOV : mFOV;
	}
}
