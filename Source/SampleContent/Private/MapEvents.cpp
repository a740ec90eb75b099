/*
 * Gives crates, pings and scanners their colours and sounds, and lets the resource scanner step
 * through what it can look for. Sounds are loaded by their asset path when they are played, so
 * moving or renaming an asset needs a change here.
 */
#include "MapEvents.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Buildables/KRBuildableRadarTower.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Equipment/KRObjectScanner.h"
#include "Equipment/KRResourceScanner.h"
#include "Inventory/KRCrate.h"
#include "Map/KRBeacon.h"
#include "Representation/KRAttentionPingActor.h"
#include "Resources/KRResourceDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MapEvents )

FLinearColor UMapEvents::GetCrateColor( AKRCrate* crate )
{
	return crate->GetCrateType() == EKRCrateType::CT_DeathCrate ? FLinearColor( 0.8f, 0.1f, 0.1f ) : FLinearColor( 0.5f, 0.3f, 0.1f );
}

void UMapEvents::Chime( AKRAttentionPingActor* ping )
{
	UAkAudioEvent* const Sound = LoadObject<UAkAudioEvent>( nullptr, TEXT( "/Game/Representation/CompassLooks.Sound_Ping" ) );
	UAkGameplayStatics::PostEventAtLocation( Sound, ping->GetActorLocation(), FRotator::ZeroRotator, ping );
}

// The event is posted on the tool, so the sound moves with it, unlike the chime, which stays where
// the ping was.
static void PostToolSound( AKREquipment* tool, const TCHAR* sound ) { UAkGameplayStatics::PostEvent( LoadObject<UAkAudioEvent>( nullptr, sound ), tool ); }

void UMapEvents::RingBell( AKRObjectScanner* bell ) { PostToolSound( bell, TEXT( "/Game/Map/Looks.Sound_Bell" ) ); }

void UMapEvents::BlowWhistle( AKRResourceScanner* whistle ) { PostToolSound( whistle, TEXT( "/Game/Map/Looks.Sound_Whistle" ) ); }

bool UMapEvents::SelectNextResource( AKRResourceScanner* whistle )
{
	const TArray<TSubclassOf<UKRResourceDescriptor>> Resources = whistle->GetScannableResources();
	// An empty list would make the modulo below divide by zero. The caller learns from the result
	// whether there was anything to select.
	if( !Resources.IsEmpty() )
	{
		// Of three resources, the last is followed by ( 2 + 1 ) % 3 = 0, the first. If the present
		// one is not in the list, Find gives -1, and the choice also starts at 0.
		whistle->SetResourceDescriptorToScanFor( Resources[ ( Resources.Find( whistle->GetResourceDescriptorToScanFor() ) + 1 ) % Resources.Num() ] );
	}
	return !Resources.IsEmpty();
}

void UMapEvents::ShowClusters( AKRResourceScanner* whistle, const TArray<FNodeClusterData>& clusters )
{
	for( const FNodeClusterData& Cluster : clusters )
	{
		whistle->CreateResourceNodeRepresentations( Cluster );
	}
}
