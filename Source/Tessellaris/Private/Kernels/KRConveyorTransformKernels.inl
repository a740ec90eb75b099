namespace
{
	/** Returns v * scale + sum. */
	FVectors MultiplyAdd( const FVectors& v, FFloats scale, const FVectors& sum )
	{
		return { MultiplyAdd( v.X, scale, sum.X ), MultiplyAdd( v.Y, scale, sum.Y ), MultiplyAdd( v.Z, scale, sum.Z ) };
	}

	/** Returns the vector with length 1. A vector that is too short for that, or not a number, is returned as it is. */
	FVectors NormalizeOrKeep( const FVectors& v )
	{
		const FFloats Squared = SizeSquared( v );
		FFloats Inverse = EstimateInverseSqrt( Squared );
		for( int32 NewtonStep = 0; NewtonStep < 2; ++NewtonStep )
		{
			Inverse = MultiplyAdd( Inverse, MultiplyAdd( Squared * -0.5f, Inverse * Inverse, Splat( 0.5f ) ), Inverse );
		}
		return v * ( Squared > 1e-8f ? Inverse : Splat( 1.f ) );
	}

	/** One cubic Hermite segment for each lane. */
	struct FSegmentLanes
	{
		FVectors P0, T0, P1, T1;

		FVectors Combine( FFloats p0, FFloats t0, FFloats p1, FFloats t1 ) const
		{
			return MultiplyAdd( T1, t1, MultiplyAdd( P1, p1, MultiplyAdd( T0, t0, P0 * p0 ) ) );
		}

		FVectors GetPoint( FFloats a ) const
		{
			const FFloats A2 = a * a;
			const FFloats A3 = A2 * a;
			return Combine( 2.f * A3 - 3.f * A2 + 1.f, A3 - 2.f * A2 + a, 3.f * A2 - 2.f * A3, A3 - A2 );
		}

		FVectors GetTangent( FFloats a ) const
		{
			// The chord is taken first, so that the size of the coordinates does not drown the direction.
			const FVectors Chord = { P1.X - P0.X, P1.Y - P0.Y, P1.Z - P0.Z };
			const FVectors Quadratic = MultiplyAdd( Chord, Splat( -6.f ), ( T0 + T1 ) * Splat( 3.f ) );
			const FVectors Linear = MultiplyAdd( Chord, Splat( 6.f ), MultiplyAdd( T0, Splat( -4.f ), T1 * Splat( -2.f ) ) );
			return MultiplyAdd( Quadratic, a * a, MultiplyAdd( Linear, a, T0 ) );
		}
	};

	void SetLane( FVectors& vectors, int32 lane, const FVector3f& value )
	{
		vectors.X[ lane ] = value.X;
		vectors.Y[ lane ] = value.Y;
		vectors.Z[ lane ] = value.Z;
	}

	/** Scales, rotates and moves each lane's point by its transform. */
	FVectors TransformPoints( const FVectors& point, const FTransform3f* transforms, int32 num )
	{
		// A transform's layout is the engine's own, so it is read through its accessors.
		FVectors Axis = {}, Translation = {}, Scale = {};
		FFloats W = {};
		for( int32 Lane = 0; Lane < num; ++Lane )
		{
			const FQuat4f Rotation = transforms[ Lane ].GetRotation();
			SetLane( Axis, Lane, FVector3f( Rotation.X, Rotation.Y, Rotation.Z ) );
			W[ Lane ] = Rotation.W;
			SetLane( Translation, Lane, transforms[ Lane ].GetTranslation() );
			SetLane( Scale, Lane, transforms[ Lane ].GetScale3D() );
		}

		const FVectors Scaled = { point.X * Scale.X, point.Y * Scale.Y, point.Z * Scale.Z };
		const FVectors Twist = Cross( Axis, Scaled ) * Splat( 2.f );
		return MultiplyAdd( Twist, W, Scaled ) + Cross( Axis, Twist ) + Translation;
	}

	void StoreMatrixRows( FMatrix* matrices, int32 num, int32 row, const FVectors& value, double lastColumn )
	{
		for( int32 Lane = 0; Lane < num; ++Lane )
		{
			double* Row = matrices[ Lane ].M[ row ];
			Row[ 0 ] = value.X[ Lane ];
			Row[ 1 ] = value.Y[ Lane ];
			Row[ 2 ] = value.Z[ Lane ];
			Row[ 3 ] = lastColumn;
		}
	}
}

void KR_VARIANT( ComputeTransforms )( FMatrix* OutTransforms, const FVector3f* StartPositions, const FVector3f* StartTangents, const FVector3f* EndPositions,
	const FVector3f* EndTangents, const FTransform3f* SplineTransforms, const float* Alphas, int32 Count )
{
	constexpr int32 Stride = sizeof( FVector3f );
	for( int32 First = 0; First < Count; First += LaneCount )
	{
		const int32 Num = CountActiveLanes( Count - First );
		const FMask Active = FirstLanes( Num );
		const FSegmentLanes Segment = { LoadVectors( StartPositions[ First ], Stride, Active ), LoadVectors( StartTangents[ First ], Stride, Active ),
			LoadVectors( EndPositions[ First ], Stride, Active ), LoadVectors( EndTangents[ First ], Stride, Active ) };
		const FFloats Alpha = LoadStrided( Alphas + First, sizeof( float ), Active );

		const FVectors Forward = NormalizeOrKeep( Segment.GetTangent( Alpha ) );
		const FVectors Right = NormalizeOrKeep( { -Forward.Y, Forward.X, FFloats{} } );
		const FVectors Up = NormalizeOrKeep( Cross( Forward, Right ) );

		StoreMatrixRows( OutTransforms + First, Num, 0, Forward, 0.0 );
		StoreMatrixRows( OutTransforms + First, Num, 1, Right, 0.0 );
		StoreMatrixRows( OutTransforms + First, Num, 2, Up, 0.0 );
		StoreMatrixRows( OutTransforms + First, Num, 3, TransformPoints( Segment.GetPoint( Alpha ), SplineTransforms + First, Num ), 1.0 );
	}
}

void KR_VARIANT( ComputeItemsRenderTransforms )( FConveyorItemData* Items, int32 Count, float Unused ) {}
