#include "MapEvents.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Inventory/KRCrate.h"
#include "Map/KRBeacon.h"
#include "Representation/KRAttentionPingActor.h"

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
