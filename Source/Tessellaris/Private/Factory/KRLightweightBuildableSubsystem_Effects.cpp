#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRBuildEffectActor.h"

void AKRLightweightBuildableSubsystem::StartBuildEffect(
	TSubclassOf<AKRBuildable> buildableClass, FRuntimeBuildableInstanceData& record, int32 index, AActor* instigator, int32 blueprintBuildEffectIndex )
{
	// TODO(Factory): with an instigator, CreateBuildEffectForRuntimeData hands the record to a build effect actor, which shows the instances.
	// TODO(Blueprints): otherwise, with a blueprint build effect index, NotifyRuntimeInstanceWithBlueprintBuildIDSet hands it to the blueprint's effect.
	for( FInstanceHandle* const Handle : record.InstanceHandles )
	{
		Handle->UnHideInstance( true );
	}
}

void AKRLightweightBuildableSubsystem::StopBuildEffects( const FLightweightBuildableKey& key )
{
	// TODO(Factory): call RemoveAbstractDataEntry on the effect actor of each entry that is dropped.
	mActiveBuildEffectToRuntimeData.RemoveAll( [ &key ]( const FBuildEffectAndRuntimeInfo& entry ) { return entry.Key == key; } );
}

void AKRLightweightBuildableSubsystem::AddBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor, TSubclassOf<AKRBuildable> buildableClass, int32 index )
{
	mActiveBuildEffectToRuntimeData.Add( { { buildableClass, index }, effectActor } );
}

void AKRLightweightBuildableSubsystem::RemoveBuildEffectForRuntimeData( AKRBuildEffectActor* effectActor )
{
	mActiveBuildEffectToRuntimeData.RemoveAll( [ effectActor ]( const FBuildEffectAndRuntimeInfo& entry )
		{ return !entry.BuildEffectActor.IsValid() || entry.BuildEffectActor.Get() == effectActor; } );
}
