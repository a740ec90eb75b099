/*
 * Hands out the assets named in the map and compass settings. They are soft references that load
 * when a getter is called, so the first call may block the game thread on a load, and the result
 * is null when no asset is set or it cannot be loaded.
 */
#include "Map/KRMapCompassSettings.h"

#include "Engine/StaticMesh.h"
#include "Engine/Texture2D.h"
#include "Map/KRWorldHeightData.h"
#include "Materials/MaterialInterface.h"
#include "NiagaraSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapCompassSettings )

UStaticMesh* UKRMapCompassSettings::GetMapMarkerMesh() const { return mMapMarkerMesh.LoadSynchronous(); }

UMaterialInterface* UKRMapCompassSettings::GetMapMarkerDefaultMaterial() const { return mMapMarkerMaterial.LoadSynchronous(); }

UStaticMesh* UKRMapCompassSettings::GetHighlightedMarkerMesh() const { return mHighlightedMarkerMesh.LoadSynchronous(); }

UMaterialInterface* UKRMapCompassSettings::GetHighlightedMarkerMaterial() const { return mHighlightedMarkerMaterial.LoadSynchronous(); }

UNiagaraSystem* UKRMapCompassSettings::GetHighlightedMarkerNiagaraSystem() const { return mHighlightedMarkerNiagaraSystem.LoadSynchronous(); }

UKRWorldHeightData* UKRMapCompassSettings::GetWorldHeightData() const { return mWorldHeightData.LoadSynchronous(); }
