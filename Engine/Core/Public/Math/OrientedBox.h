#pragma once

#include "Math/Box.h"

/** A turned box: its centre, three unit axes and half the size along each. */
struct FOrientedBox
{
	FVector Center = FVector(0, 0, 0);
	FVector AxisX = FVector(1, 0, 0);
	FVector AxisY = FVector(0, 1, 0);
	FVector AxisZ = FVector(0, 0, 1);
	double ExtentX = 1;
	double ExtentY = 1;
	double ExtentZ = 1;

	void CalcVertices(FVector* Vertices) const
	{
		for (int32 I = 0; I < 8; ++I)
		{
			Vertices[I] = Center + AxisX * (I & 4 ? -ExtentX : ExtentX) + AxisY * (I & 2 ? -ExtentY : ExtentY) + AxisZ * (I & 1 ? -ExtentZ : ExtentZ);
		}
	}
};
