/*
 * Stands in for a railroad station as a replicated actor that carries the station's name and track
 * graph, and shows the station on the map and the compass. The server alone registers the
 * representation and accepts a new name. Location, texture, material, text and colour are asked
 * from the station at each call, so nothing here has to be kept in step with them. Without a
 * station, the getters return fallbacks.
 */
#include "Railroad/KRTrainStationIdentifier.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Components/SceneComponent.h"
#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainStationIdentifier )

AKRTrainStationIdentifier::AKRTrainStationIdentifier()
{
	bReplicates = true;
	// Clients get the name and the station however far away they are.
	bAlwaysRelevant = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRTrainStationIdentifier::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTrainStationIdentifier, mStation );
	DOREPLIFETIME( AKRTrainStationIdentifier, mTrackGraphID );
	DOREPLIFETIME( AKRTrainStationIdentifier, mStationName );
}

void AKRTrainStationIdentifier::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	if( mStation )
	{
		AddAsRepresentation();
	}
	else
	{
		// An identifier without a station has nothing to show, so the server lets it expire after
		// a tenth of a second.
		SetLifeSpan( 0.1f );
	}
}

void AKRTrainStationIdentifier::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RemoveAsRepresentation();
	Super::EndPlay( endPlayReason );
}

void AKRTrainStationIdentifier::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( mStation )
	{
		// Takes the place of the station again after a load, because GetActorLocation is the
		// fallback of GetRealActorLocation.
		SetActorLocation( mStation->GetActorLocation() );
	}
}

void AKRTrainStationIdentifier::SetStationName( const FText& name )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "%s::SetStationName, must be called on server." ), *GetName() );
		return;
	}
	// Stored first, so that whoever reads the name during the two updates below gets the new one.
	mStationName = name;
	UpdateRepresentation();
	NotifyStationOfName();
}

void AKRTrainStationIdentifier::NotifyStationOfName() const
{
	if( IsValid( mStation ) )
	{
		mStation->OnNameChanged();
	}
}

// --- The representation on the map and the compass ---

FVector AKRTrainStationIdentifier::GetRealActorLocation() { return mStation ? mStation->GetActorLocation() : GetActorLocation(); }

UTexture2D* AKRTrainStationIdentifier::GetActorRepresentationTexture() { return mStation ? mStation->GetActorRepresentationTexture() : nullptr; }

UMaterialInterface* AKRTrainStationIdentifier::GetActorRepresentationCompassMaterial() { return mStation ? mStation->GetCompassMaterial() : nullptr; }

FText AKRTrainStationIdentifier::GetActorRepresentationText() { return mStation ? mStation->GetRepresentationText() : FText::GetEmpty(); }

void AKRTrainStationIdentifier::SetActorRepresentationText( const FText& newText )
{
	if( mStation )
	{
		mStation->SetRepresentationText( newText );
	}
}

FLinearColor AKRTrainStationIdentifier::GetActorRepresentationColor()
{
	// Magenta marks a representation that has no station.
	return mStation ? mStation->GetDefaultRepresentationColor() : FLinearColor( 1.f, 0.f, 1.f );
}
