/*
 * Finds the replicator inside an object that implements the interface, by way of the class data,
 * and hands out the delegate that tells of invalidated relevance.
 */
#include "Replication/KRConditionalReplicationInterface.h"

#include "Replication/KRConditionalPropertyReplicator.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConditionalReplicationInterface )

const FKRConditionalPropertyReplicator& IKRConditionalReplicationInterface::GetConditionalPropertyReplicator() const
{
	UObject* const Object = _getUObject();
	check( Object );
	// The first use for a class builds and validates its data here.
	const FStructProperty* const Property = FKRCondPropsClassData::FindOrCreate( Object->GetClass() ).ReplicatorProperty;
	return *Property->ContainerPtrToValuePtr<FKRConditionalPropertyReplicator>( Object );
}

FSimpleMulticastDelegate& IKRConditionalReplicationInterface::OnInvalidateRelevantPropertiesCache() const
{
	return GetConditionalPropertyReplicator().GetOrComputeOnInvalidateRelevantPropertiesCache( _getUObject() );
}
