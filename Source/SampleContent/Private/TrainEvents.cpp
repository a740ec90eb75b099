/*
 * Supplies the map icon for trains and the ghost mesh for railroad vehicles; neither depends on
 * the argument, so all trains share one look.
 */
#include "TrainEvents.h"

#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( TrainEvents )

UTexture2D* UTrainEvents::GetMapIcon( const AKRTrain* train ) { return LoadObject<UTexture2D>( nullptr, TEXT( "/Game/Railroad/TrainMeshes.Icon_Train" ) ); }

UStaticMesh* UTrainEvents::GetGhost( const AKRRailroadVehicle* vehicle )
{
	return LoadObject<UStaticMesh>( nullptr, TEXT( "/Game/Railroad/TrainMeshes.SM_Ghost" ) );
}
