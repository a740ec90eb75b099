/*
 * Places one actor representation on the map and passes its movement, filtering and highlighting
 * on to the widget's events. Construction reads the start state and binds to the managers, then
 * InitMapObject waits for the parent's layout before the first placement. NativeTick keeps moving
 * representations that are not static. The managers broadcast for any representation, so the
 * handlers first check whether their own is meant.
 */
#include "UI/KRMapObjectWidget.h"

#include "AIController.h"
#include "Components/PanelWidget.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMapManager.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "TimerManager.h"
#include "UI/KRMapWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapObjectWidget )

void UKRMapObjectWidget::NativeConstruct()
{
	mIsStatic = mActorRepresentation && mActorRepresentation->IsActorStatic();
	if( mActorRepresentation )
	{
		mMinimapCaptureActor = UKRMapFunctionLibrary::GetMinimapCaptureActor( GetOwningPlayer() );
		InitMapObject();
		if( AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
		{
			Manager->mOnActorRepresentationTypeFilteredOnMap.AddUniqueDynamic( this, &UKRMapObjectWidget::OnActorRepresentationFiltered );
			// The delegate reports only later changes, so the present filter is read here for
			// OnActorRepresentationFiltered to compare with.
			mFilteredVisibility = Manager->GetMapRepresentationTypeFilter( GetOwningPlayerPawn(), mActorRepresentation->GetRepresentationType() );
		}
		if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
		{
			MapManager->mOnMarkerHighlightUpdated.AddUniqueDynamic( this, &UKRMapObjectWidget::OnMarkerHighlightUpdated );
		}
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "No actor representation set" ) );
	}
	// The Blueprint Construct event runs in here, so it already finds the members set above.
	Super::NativeConstruct();

	if( mAddedAfterMapOpened )
	{
		const UKRMapMarkerRepresentation* const Marker = Cast<UKRMapMarkerRepresentation>( mActorRepresentation );
		// Anything but a marker, and a marker whose AddedAsNew is unset, counts as not new.
		WhenAddedConstruct( Marker && Marker->GetMapMarker().AddedAsNew.Get( false ) );
	}
}

void UKRMapObjectWidget::NativeTick( const FGeometry& geometry, float deltaTime )
{
	Super::NativeTick( geometry, deltaTime );
	if( !mIsStatic && IsValid( mActorRepresentation ) )
	{
		OnObjectMoved( GetNormalizedLocation() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Placement

FVector2D UKRMapObjectWidget::GetNormalizedLocation() const
{
	// Callers have to check mActorRepresentation first, as it is dereferenced here. Without a
	// capture actor the result is zero.
	return IsValid( mMinimapCaptureActor ) ? UKRMapFunctionLibrary::GetNormalizedPosition( mMinimapCaptureActor, mActorRepresentation->GetActorLocation() )
										   : FVector2D::ZeroVector;
}

void UKRMapObjectWidget::InitMapObject()
{
	UWorld* const World = GetWorld();
	if( !World )
	{
		return;
	}
	const UPanelWidget* const Parent = GetParent();
	const FGeometry Geometry = Parent ? Parent->GetCachedGeometry() : FGeometry();
	// No parent, or one that has not been laid out, gives a size of zero. The timer then calls
	// this method again on the next tick, until there is a size and InitMapObjectPostion can
	// follow.
	const bool IsLaidOut = !Geometry.GetAccumulatedRenderTransform().TransformVector( Geometry.GetLocalSize() ).IsZero();
	World->GetTimerManager().SetTimerForNextTick( this, IsLaidOut ? &UKRMapObjectWidget::InitMapObjectPostion : &UKRMapObjectWidget::InitMapObject );
}

void UKRMapObjectWidget::InitMapObjectPostion()
{
	if( !IsValid( mActorRepresentation ) )
	{
		return;
	}
	const FVector2D Location = GetNormalizedLocation();
	OnObjectMoved( Location );
	OnActorRepresentationUpdated();

	const APawn* const Pawn = Cast<APawn>( mActorRepresentation->GetRealActor() );
	// AI pawns also count as locally controlled on a server or in single player. Without the
	// controller check the map would centre on them too.
	if( Pawn && Pawn->IsLocallyControlled() && !Cast<AAIController>( Pawn->GetController() ) && IsValid( mMapWidget ) )
	{
		mMapWidget->OnMapCentered( Location );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Filters and highlights

void UKRMapObjectWidget::OnActorRepresentationFiltered( ERepresentationType representationType, bool visible )
{
	// A repeated value is swallowed, so OnObjectFiltered fires only on a real change.
	if( IsValid( mActorRepresentation ) && representationType == mActorRepresentation->GetRepresentationType() && visible != mFilteredVisibility )
	{
		mFilteredVisibility = visible;
		OnObjectFiltered( visible );
	}
}

void UKRMapObjectWidget::OnMarkerHighlightUpdated( UKRActorRepresentation* actorRepresentation, bool highlighted, AKRPlayerState* playerState )
{
	// Without the null check, a widget that has no representation would match a null argument.
	if( !actorRepresentation || actorRepresentation != mActorRepresentation )
	{
		return;
	}
	const AController* const Controller = playerState ? playerState->GetOwningController() : nullptr;
	// Without a player state the highlight counts as not local and is black.
	OnHighlightedUpdated( highlighted, Controller && Controller->IsLocalController(), playerState ? playerState->GetPingColor() : FLinearColor::Black );
}

bool UKRMapObjectWidget::CanBeHighlighted() const { return mActorRepresentation && mActorRepresentation->CanBeHighlighted(); }

void UKRMapObjectWidget::SetHighlighted( bool highlighted )
{
	if( mActorRepresentation )
	{
		mActorRepresentation->SetHighlighted( highlighted );
	}
}

FLinearColor UKRMapObjectWidget::IsHighlighted( bool& out_IsHighlighted, bool& out_HighlightedByLocalPlayer ) const
{
	FLinearColor Color = FLinearColor::Black;
	if( mActorRepresentation )
	{
		out_IsHighlighted = mActorRepresentation->IsHighlighted( Color, out_HighlightedByLocalPlayer );
	}
	return Color;
}
