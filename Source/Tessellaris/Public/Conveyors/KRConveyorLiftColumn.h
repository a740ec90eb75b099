#pragma once

#include "CoreMinimal.h"

class AKRBuildablePassthrough;
class UStaticMesh;

/** Cuts a lift into the segments in which it is drawn. The lift and its hologram each describe their shape with one of these. */
struct TESSELLARIS_API FConveyorLiftColumn
{
	/** One mesh, relative to the lift's bottom end. */
	struct FSegment
	{
		UStaticMesh* Mesh = nullptr;
		FTransform Transform;
	};

	/** Returns the length of a lift of this signed height between the faces of its floor holes, which may be null. */
	static float GetLengthBetweenHoles( double height, const AKRBuildablePassthrough* bottomHole, const AKRBuildablePassthrough* topHole );

	/** Returns the segments from the bottom end to the top end. There is at least one. */
	TArray<FSegment> MakeSegments() const;

	FTransform TopTransform;
	const AKRBuildablePassthrough* BottomHole = nullptr;
	const AKRBuildablePassthrough* TopHole = nullptr;
	bool IsReversed = false;

	float SegmentHeight = 0.f;
	UStaticMesh* BottomMesh = nullptr;
	UStaticMesh* MidMesh = nullptr;
	UStaticMesh* HalfMidMesh = nullptr;
	UStaticMesh* TopMesh = nullptr;

	/** Whether the middle segments are mirrored when items travel downward, and how far above the top end the mirrored stack begins. */
	bool FlipsDownwardFlow = false;
	double FlipOffset = 0.0;

	/** Whether a lift that runs down by no more than one segment is drawn as a single one. */
	bool DrawsShortDropAsOne = false;
};
