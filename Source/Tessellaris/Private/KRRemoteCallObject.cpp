/*
 * Base for objects that carry remote calls on behalf of a player controller, which is their outer.
 * The controller gives them their world, character and network route: GetFunctionCallspace and
 * CallRemoteFunction pass it to KRSubObjectCalls.
 */
#include "KRRemoteCallObject.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "Misc/PackageName.h"
#include "Player/KRPlayerController.h"
#include "Replication/KRSubObjectCalls.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRemoteCallObject )

// Returns null without a world, or when the first controller is not an AKRPlayerController.
UKRRemoteCallObject* UKRRemoteCallObject::GetOfFirstPlayer( const UWorld* world, UClass* inClass )
{
	const AKRPlayerController* const Controller = world ? Cast<AKRPlayerController>( world->GetFirstPlayerController() ) : nullptr;
	return Controller ? Controller->GetRemoteCallObjectOfClass( inClass ) : nullptr;
}

AKRPlayerController* UKRRemoteCallObject::GetOwnerPlayerController() const
{
	// The default object has a package as its outer, not a controller.
	return HasAnyFlags( RF_ClassDefaultObject ) ? nullptr : Cast<AKRPlayerController>( GetOuter() );
}

AKRCharacterPlayer* UKRRemoteCallObject::GetOwnerPlayerCharacter() const
{
	const AKRPlayerController* const Owner = GetOwnerPlayerController();
	return Owner ? Cast<AKRCharacterPlayer>( Owner->GetControlledCharacter() ) : nullptr;
}

AKRGameState* UKRRemoteCallObject::GetGameState() const
{
	const UWorld* const World = GetWorld();
	return World ? World->GetGameState<AKRGameState>() : nullptr;
}

UWorld* UKRRemoteCallObject::GetWorld() const
{
	// Defaults and archetypes belong to no world; null tells the engine so.
	if( HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		return nullptr;
	}
	const AKRPlayerController* const Owner = GetOwnerPlayerController();
	return Owner ? Owner->GetWorld() : nullptr;
}

int32 UKRRemoteCallObject::GetFunctionCallspace( UFunction* Function, FFrame* Stack )
{
	// Decides where a call runs; CallRemoteFunction then sends those meant for the other side.
	return KRSubObjectCalls::GetCallspace( GetOwnerPlayerController(), Function, Stack );
}

bool UKRRemoteCallObject::CallRemoteFunction( UFunction* Function, void* Parameters, FOutParmRec* OutParms, FFrame* Stack )
{
	return KRSubObjectCalls::Send( GetOwnerPlayerController(), this, Function, Parameters, OutParms, Stack );
}

// Subclasses are left out of the main menu unless they override this.
bool UKRRemoteCallObject::ShouldRegisterRemoteCallObject( const AKRGameMode* GameMode ) const { return !GameMode->IsMainMenuGameMode(); }

FPrimaryAssetId UKRRemoteCallObject::GetPrimaryAssetId() const
{
	// The type is this base class even for subclasses, and the name is the last part of the
	// package path: "/Game/Calls/BP_Call" gives "BP_Call".
	return FPrimaryAssetId( UKRRemoteCallObject::StaticClass()->GetFName(), FPackageName::GetShortFName( GetOutermost()->GetFName() ) );
}

bool UKRRemoteCallObject::IsInPlay( const AKRBuildable* buildable )
{
	// IsValid comes first because it also covers null.
	return IsValid( buildable ) && buildable->HasActorBegunPlay() && !buildable->GetIsDismantled();
}
