#pragma once

#include "Rendering/KRColoredInstanceMeshProxy.h"

/** Which mesh components are outlined, and how. */
namespace KROutline
{
	/** Returns whether content has excluded the mesh from outlines. */
	inline bool IsIgnored( const UMeshComponent& mesh ) { return mesh.ComponentHasTag( TEXT( "OutlineIgnore" ) ); }

	/** Returns whether a shared instance draws the mesh, so that only a proxy can show its outline. */
	inline bool IsDrawnAsInstance( const UMeshComponent& mesh )
	{
		const UKRColoredInstanceMeshProxy* const Colored = Cast<UKRColoredInstanceMeshProxy>( &mesh );
		return Colored && !Colored->ShouldBlockInstancing();
	}
}
