#pragma once

#include "CoreMinimal.h"

/**
 * The renderer's copy of a primitive component. A registered component owns its proxy.
 *
 * Nothing is rendered here, so only the components that create a proxy of their own have one.
 */
class ENGINE_API FPrimitiveSceneProxy
{
public:
	virtual ~FPrimitiveSceneProxy();

	/** Called once, after the proxy has been created. */
	virtual void CreateRenderThreadResources() {}
};
