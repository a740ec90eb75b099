#pragma once

#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"

/**
 * A pipe's route while it is being laid, in the hologram's space. Both directions point into the pipe, and that of a free end is zero.
 *
 * A lead is a straight piece at an end, with which the pipe clears the connection before it bends. The modes route between the two lead points.
 */
struct FPipeRoute
{
	/** A piece counts as straight if the cosine between each end's direction and its line is at least this. */
	static constexpr float StraightCosine = 0.998f;

	FSplineBuilder Builder;
	FVector Start;
	FVector StartDirection;
	FVector End;
	FVector EndDirection;
	float StartLead;
	float EndLead;

	FVector GetStartLeadPoint() const { return Start + StartDirection * StartLead; }
	FVector GetEndLeadPoint() const { return End + EndDirection * EndLead; }
	bool HasLeadOut() const { return StartLead > UE_KINDA_SMALL_NUMBER; }
	bool HasLeadIn() const { return EndLead > UE_KINDA_SMALL_NUMBER && !EndDirection.IsZero(); }

	/** Drops all points but the start. */
	void Restart() { Builder.Start( Start, StartDirection ); }

	/** Add the leads, whose tangents are this share of their length. */
	void AddLeadOut( float tangentShare )
	{
		if( HasLeadOut() )
		{
			Builder.AddSegment( GetStartLeadPoint(), StartDirection * ( StartLead * tangentShare ) );
		}
	}
	void AddLeadIn( float tangentShare )
	{
		if( HasLeadIn() )
		{
			Builder.AddSegment( End, EndDirection * -( EndLead * tangentShare ) );
		}
	}

	/** Ends a route that has failed, so that it can still be shown and validated. */
	void AddPlaceholder() { Builder.AddSegment( End, EndDirection * -25.0 ); }

	/** Continue the route to a point, at which it arrives against the normal. They return false, and add nothing, if the piece does not fit. */
	bool AddStraight( const FVector& point, const FVector& normal ) { return FSplineUtils::BuildStraightSpline3D( Builder, point, normal, StraightCosine ); }
	bool AddBends( float radius, const FVector& point, const FVector& normal )
	{
		return FSplineUtils::BuildBendStraightBendSpline3D( Builder, radius, radius, point, normal );
	}

	/** Joins the two lead points with horizontal runs and a vertical riser, or where there is no room for one with plain bends. Returns false if nothing fits. */
	bool AddLeadOutAndRiser( float radius );
};
