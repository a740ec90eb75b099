/*
 * Holds what the map and compass show of one actor and keeps it up to date. On the server, the
 * data is pulled from the actor through IKRActorRepresentationInterface; clients get it by
 * replication, with the show flags compared before and after so that listeners hear of changes.
 * The real actor may be unknown on a client, in which case its network GUID stands in until it can
 * be found. Events go out through the manager, which has to be the outer of the object.
 */
#include "Representation/KRActorRepresentation.h"

#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Map/KRHighlightedMarker.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMapManager.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRCompassParameters.h"
#include "TimerManager.h"
#include "UObject/UnrealType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRActorRepresentation )

void UKRActorRepresentation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRActorRepresentation, mRealActor );
	DOREPLIFETIME( UKRActorRepresentation, mActorLocation );
	DOREPLIFETIME( UKRActorRepresentation, mActorRotation );
	DOREPLIFETIME( UKRActorRepresentation, mIsStatic );
	DOREPLIFETIME( UKRActorRepresentation, mRepresentationTexture );
	DOREPLIFETIME( UKRActorRepresentation, mRepresentationCompassMaterial );
	DOREPLIFETIME( UKRActorRepresentation, mRepresentationText );
	DOREPLIFETIME( UKRActorRepresentation, mRepresentationColor );
	DOREPLIFETIME( UKRActorRepresentation, mRepresentationType );
	DOREPLIFETIME( UKRActorRepresentation, mFogOfWarRevealType );
	DOREPLIFETIME( UKRActorRepresentation, mFogOfWarRevealRadius );
	DOREPLIFETIME( UKRActorRepresentation, mShouldShowInCompass );
	DOREPLIFETIME( UKRActorRepresentation, mShouldShowOnMap );
	DOREPLIFETIME( UKRActorRepresentation, mIsHidden );
	DOREPLIFETIME( UKRActorRepresentation, mCompassViewDistance );
}

// Life cycle

void UKRActorRepresentation::SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan )
{
	mRealActor = realActor;
	mIsLocal = isLocal;
	if( IKRActorRepresentationInterface* const Source = GetSource() )
	{
		mIsStatic = Source->IsActorStatic();
		UpdateActorRepresentationFromInterface( Source, false );
		// The first update has just noted the initial location as the start of a glide. Clearing
		// it keeps the representation from sliding in from there.
		mPreviousActorLocation.Reset();
	}
	UpdateIsLocallyControlledPawn();
	TrySetupDestroyTimer( lifeSpan );
}

void UKRActorRepresentation::TrySetupDestroyTimer( float lifeSpan )
{
	if( lifeSpan > UE_SMALL_NUMBER )
	{
		FTimerHandle Timer;
		GetWorld()->GetTimerManager().SetTimer( Timer, this, &UKRActorRepresentation::RemoveActorRepresentation, lifeSpan );
	}
}

void UKRActorRepresentation::RemoveActorRepresentation()
{
	if( AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
	{
		Manager->RemoveRepresentation( this );
	}
}

AKRActorRepresentationManager* UKRActorRepresentation::GetActorRepresentationManager() const { return Cast<AKRActorRepresentationManager>( GetOuter() ); }

// The real actor

AActor* UKRActorRepresentation::GetRealActor() const
{
	// A client may receive the representation before the actor. The lookup is repeated on later
	// calls until it yields a valid actor, and the result is cached in mRealActor, hence the
	// const_cast. On the server the pointer is returned as it is.
	if( mIsOnClient && !IsValid( mRealActor ) )
	{
		const_cast<UKRActorRepresentation*>( this )->mRealActor = GetActorRepresentationManager()->FindActorForNetworkGUID( mPendingRealActorGUID );
	}
	return mRealActor;
}

bool UKRActorRepresentation::IsSameRealActor( const AActor* actor, const FNetworkGUID& actorGuid ) const
{
	const AActor* const RealActor = GetRealActor();
	// While the actor is unresolved, its GUID is the sole means of comparison. Without a pending
	// GUID the pointers decide, so two nulls count as the same.
	return !RealActor && mPendingRealActorGUID.IsValid() ? mPendingRealActorGUID == actorGuid : RealActor == actor;
}

IKRActorRepresentationInterface* UKRActorRepresentation::GetSource() const
{
	AActor* const RealActor = GetRealActor();
	return IsValid( RealActor ) ? Cast<IKRActorRepresentationInterface>( RealActor ) : nullptr;
}

void UKRActorRepresentation::UpdateIsLocallyControlledPawn()
{
	const APawn* const Pawn = Cast<APawn>( GetRealActor() );
	mIsLocallyControlledPawn = Pawn && Pawn->IsLocallyControlled();
}

// Refreshing

void UKRActorRepresentation::UpdateActorRepresentationFromInterface( IKRActorRepresentationInterface* source, bool notify )
{
	// Has to run before the flags are overwritten below, or BroadcastChangedShowFlags would
	// compare against outdated values.
	CacheShowFlags();
	mRepresentationType = source->GetActorRepresentationType();
	const FVector Location = source->GetRealActorLocation();
	MoveTo( Location, source->GetRealActorRotation() );
	mRepresentationText = source->GetActorRepresentationText();
	mRepresentationTexture = source->GetActorRepresentationTexture();
	mRepresentationColor = source->GetActorRepresentationColor();
	mFogOfWarRevealType = source->GetActorFogOfWarRevealType();
	mFogOfWarRevealRadius = source->GetActorFogOfWarRevealRadius();
	mCompassViewDistance = source->GetActorCompassViewDistance();
	mShouldShowInCompass = source->GetActorShouldShowInCompass();
	mShouldShowOnMap = source->GetActorShouldShowOnMap();
	mRepresentationCompassMaterial = source->GetActorRepresentationCompassMaterial();
	if( notify )
	{
		BroadcastChangedShowFlags();
	}
}

void UKRActorRepresentation::UpdateActorRepresentation()
{
	UpdateIsLocallyControlledPawn();
	// On a client no source is read, since the values arrive by replication; the general update
	// event below is sent all the same.
	if( IKRActorRepresentationInterface* const Source = mIsOnClient ? nullptr : GetSource() )
	{
		UpdateActorRepresentationFromInterface( Source, true );
	}
	GetActorRepresentationManager()->mOnActorRepresentationUpdated.Broadcast( this );
}

void UKRActorRepresentation::CacheShowFlags()
{
	mCachedShouldShowInCompass = mShouldShowInCompass;
	mCachedShouldShowOnMap = mShouldShowOnMap;
}

void UKRActorRepresentation::BroadcastChangedShowFlags()
{
	// A listener of the first event may refresh the representation, which overwrites the cached flags.
	const bool HasMapFlagChanged = mCachedShouldShowOnMap != mShouldShowOnMap;
	AKRActorRepresentationManager* const Manager = GetActorRepresentationManager();
	if( mCachedShouldShowInCompass != mShouldShowInCompass )
	{
		Manager->mOnActorRepresentationUpdatedCompassShow.Broadcast( this, mShouldShowInCompass );
	}
	if( HasMapFlagChanged )
	{
		Manager->mOnActorRepresentationUpdatedMapShow.Broadcast( this, mShouldShowOnMap );
	}
}

// Location

FVector UKRActorRepresentation::GetActorLocation() const
{
	// The actor is asked on the server, or on a client if mAllowRealActorLocationOnClient is set.
	// If there is no usable actor, a stored location is used.
	if( IKRActorRepresentationInterface* const Source = !mIsOnClient || mAllowRealActorLocationOnClient ? GetSource() : nullptr )
	{
		return Source->GetRealActorLocation();
	}
	return mIsLocal ? mFixedLocation : GetReceivedLocation();
}

FVector UKRActorRepresentation::GetReceivedLocation() const
{
	// The glide takes one update interval, so it ends when the next location is due.
	const float Interval = mPreviousActorLocation.IsSet() ? GetActorRepresentationManager()->GetActorTickInterval() : 0.f;
	// Catches both a missing start point and a manager without a tick interval, which would
	// otherwise lead to a division by zero.
	if( Interval <= 0.f )
	{
		return mActorLocation;
	}
	// With an interval of 0.5 seconds and a move from x = 0 to x = 100 noted at time 10, the alpha
	// at 10.2 is 0.4 and the result lies at x = 40. From 10.5 on, the clamp holds it at 100.
	const double Alpha = FMath::Clamp<double>( ( GetWorld()->GetTimeSeconds() - mLastLocationUpdateTime ) / Interval, 0.0, 1.0 );
	return FMath::Lerp( mPreviousActorLocation.GetValue(), mActorLocation, Alpha );
}

void UKRActorRepresentation::UpdateActorLocationAndRotation()
{
	if( IKRActorRepresentationInterface* const Source = mIsOnClient ? nullptr : GetSource() )
	{
		MoveTo( Source->GetRealActorLocation(), Source->GetRealActorRotation() );
	}
}

void UKRActorRepresentation::UpdateActorLocationAndRotationFromReplication( const FVector& location, const FRotator& rotation )
{
	MoveTo( location, rotation );
}

void UKRActorRepresentation::MoveTo( const FVector& location, const FRotator& rotation )
{
	// The old target has to be saved before it is overwritten, since it becomes the start of the
	// next glide.
	GlideFrom( mActorLocation );
	mActorLocation = location;
	mActorRotation = rotation;
}

void UKRActorRepresentation::GlideFrom( const FVector& location )
{
	mPreviousActorLocation = location;
	mLastLocationUpdateTime = GetWorld()->GetTimeSeconds();
}

// Receiving

void UKRActorRepresentation::PreRepresentationReplication()
{
	// The flags are saved before new values arrive, and the GUID is cleared so that an old one
	// does not outlast a reference that now resolves. PostRepresentationReplication relies on
	// both.
	CacheShowFlags();
	mPendingRealActorGUID.Reset();
}

void UKRActorRepresentation::NotifyRepresentationUnmappedObjectReference( const TArray<FProperty*>& path, const FNetworkGUID& guid )
{
	// The name is compared as text, so renaming the mRealActor member requires a change here too.
	if( !path.IsEmpty() && path.Last()->GetFName() == FName( TEXT( "mRealActor" ) ) )
	{
		mPendingRealActorGUID = guid;
	}
}

void UKRActorRepresentation::PostRepresentationReplication()
{
	// No unmapped reference was reported, so the actor is already known. Its GUID is stored
	// anyway, so that GetRealActor can look the actor up again if the pointer becomes invalid
	// later.
	if( !mPendingRealActorGUID.IsValid() && IsValid( mRealActor ) )
	{
		mPendingRealActorGUID = GetActorRepresentationManager()->FindNetworkGUIDForActor( mRealActor );
	}
	BroadcastChangedShowFlags();
}

// The compass

void UKRActorRepresentation::UpdateRepresentationCompassMaterial(
	UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const
{
	compassMaterialInstance->SetVectorParameterValue( GetIconColorParameter(), GetRepresentationColor() );
	if( UTexture2D* const Texture = GetRepresentationTexture() )
	{
		compassMaterialInstance->SetTextureParameterValue( KRCompassParameters::Icon, Texture );
	}
	if( CanBeHighlighted() )
	{
		FLinearColor HighlightColor = FLinearColor::Transparent;
		bool IsByLocalPlayer = false;
		// IsHighlighted also writes HighlightColor, so this call has to come before the color is
		// passed on.
		compassMaterialInstance->SetScalarParameterValue( KRCompassParameters::IsHighlighted, IsHighlighted( HighlightColor, IsByLocalPlayer ) ? 1.f : 0.f );
		compassMaterialInstance->SetVectorParameterValue( KRCompassParameters::HighlightColor, HighlightColor );
	}
}

FName UKRActorRepresentation::GetIconColorParameter() const
{
	return mBackgroundIsPrimaryColor ? KRCompassParameters::ColorSecondary : KRCompassParameters::ColorPrimary;
}

FVector2f UKRActorRepresentation::GetRepresentationCompassEffectSize() const { return GetDefault<UKRMapCompassSettings>()->mCompassIconSize; }

// Converts centimeters to meters and rounds up: 1234 becomes 12.34 and is shown as 13.
FText UKRActorRepresentation::FormatDistance( const FText& pattern, float distance ) { return FText::Format( pattern, FMath::CeilToInt( distance / 100.f ) ); }

// Highlights

void UKRActorRepresentation::SetHighlighted( bool highlighted )
{
	// Nothing happens if the representation cannot be highlighted, or if there is no map manager
	// or player controller. Turning the highlight off passes null in place of the representation.
	AKRMapManager* const MapManager = CanBeHighlighted() ? AKRMapManager::Get( GetWorld() ) : nullptr;
	if( const APlayerController* const Controller = MapManager ? GetWorld()->GetFirstPlayerController() : nullptr )
	{
		MapManager->SetHighLightMarker( Controller->GetPlayerState<AKRPlayerState>(), highlighted ? this : nullptr );
	}
}

bool UKRActorRepresentation::IsHighlighted() const
{
	FLinearColor Color = FLinearColor::Transparent;
	bool IsByLocalPlayer = false;
	return IsHighlighted( Color, IsByLocalPlayer );
}

// Without a map manager the out parameters are not written, so callers should set them beforehand,
// as both callers here do.
bool UKRActorRepresentation::IsHighlighted( FLinearColor& out_highlightColor, bool& out_highlightedByLocalPlayer ) const
{
	const AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	return MapManager && MapManager->IsActorRepresentationHighlighted( this, out_highlightColor, out_highlightedByLocalPlayer );
}

UKRHighlightedMarker* UKRActorRepresentation::CreateHighlightedMarker( UObject* outer )
{
	UKRHighlightedMarker_Actor* const Marker = NewObject<UKRHighlightedMarker_Actor>( outer );
	// On a client this may still be null if the actor has not been resolved.
	Marker->mActor = GetRealActor();
	return Marker;
}
