#pragma once

#include "Containers/Array.h"
#include "Containers/Queue.h"
#include "UObject/ObjectPtr.h"
#include "UObject/WeakObjectPtr.h"

/** Applies the queued additions to a list of meshes, then the queued removals. Any thread may fill the queues, but only the game thread calls this. */
template<class MeshType>
void ApplyQueuedMeshes( TArray<TObjectPtr<MeshType>>& meshes, TQueue<TWeakObjectPtr<MeshType>, EQueueMode::Mpsc>& additions,
	TQueue<TWeakObjectPtr<MeshType>, EQueueMode::Mpsc>& removals )
{
	TWeakObjectPtr<MeshType> Mesh;
	while( additions.Dequeue( Mesh ) )
	{
		if( Mesh.IsValid() )
		{
			meshes.Add( Mesh.Get() );
		}
	}
	if( removals.IsEmpty() )
	{
		return;
	}
	while( removals.Dequeue( Mesh ) )
	{
		meshes.Remove( Mesh.GetEvenIfUnreachable() );
	}
	meshes.Remove( nullptr ); // Garbage collection clears references to destroyed meshes.
	meshes.Shrink();
}
