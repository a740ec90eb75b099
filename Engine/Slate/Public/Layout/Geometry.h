#pragma once

#include "CoreMinimal.h"

/** The area in which a widget is drawn. A shell: nothing is laid out. */
struct FGeometry
{
	FVector2D Size = FVector2D::ZeroVector;
};
