namespace
{
	using FReparamPoint = FInterpCurvePoint<float>;
	using FPositionPoint = FInterpCurvePoint<FVector>;

	/** One curve for each lane. */
	template<class PointType> struct TCurveLanes
	{
		FPointers Points;
		FInts NumPoints;

		/** Returns where a field of the point with the index lies, in bytes from the first point. */
		static FInts GetOffsets( FInts index, size_t field ) { return index * static_cast<int32>( sizeof( PointType ) ) + static_cast<int32>( field ); }

		FFloats LoadKeys( FInts index, FMask active ) const { return LoadFloats( Points, GetOffsets( index, offsetof( PointType, InVal ) ), active ); }

		/** Returns the index of the last point whose key is at most the value. It is 0 if there is none, for a NaN, and in the lanes that are off. */
		FInts FindPoint( FFloats value, FMask active ) const
		{
			const FInts Last = NumPoints - 1;
			const FMask IsAtEnd = active & ( LoadKeys( Last, active ) <= value );

			FInts Low = Last & IsAtEnd;
			FInts High = NumPoints;
			for( FMask Searching = active & ( High - Low > 1 ); AnyLane( Searching ); Searching &= High - Low > 1 )
			{
				const FInts Middle = ( Low + High ) >> 1;
				const FMask IsBelow = LoadKeys( Middle, Searching ) <= value;
				Low = ( Searching & IsBelow ) ? Middle : Low;
				High = ( Searching & ~IsBelow ) ? Middle : High;
			}
			return Low;
		}
	};

	/** One FPrepEntry for each lane. */
	struct FPrepLanes
	{
		FFloats Distance;
		TCurveLanes<FReparamPoint> Reparam;
		TCurveLanes<FPositionPoint> Position;
	};

	FPrepLanes LoadPrepEntries( const FPrepEntry* entries, int32 num )
	{
		FPrepLanes Lanes = {};
		for( int32 Lane = 0; Lane < num; ++Lane )
		{
			Lanes.Distance[ Lane ] = entries[ Lane ].Distance;
			Lanes.Reparam.Points.Lane[ Lane ] = entries[ Lane ].ReparamPoints;
			Lanes.Reparam.NumPoints[ Lane ] = entries[ Lane ].NumReparamPoints;
			Lanes.Position.Points.Lane[ Lane ] = entries[ Lane ].PositionPoints;
			Lanes.Position.NumPoints[ Lane ] = entries[ Lane ].NumPositionPoints;
		}
		return Lanes;
	}

	/** Returns the segment of the reparameterisation curve that holds the value, or -1 for a value below the first key. */
	FInts GetPointIndexForValue( FFloats value, const FPrepLanes& entry, FMask active )
	{
		const FMask IsBeforeStart = active & ( value < entry.Reparam.LoadKeys( FInts{}, active ) );
		return IsBeforeStart ? FInts{} - 1 : entry.Reparam.FindPoint( value, active & ~IsBeforeStart );
	}

	/** Returns the segment of the position curve that holds the value. A negative value gives the first segment. */
	FInts GetPointIndexForValue_Position( FFloats value, const FPrepLanes& entry, FMask active )
	{
		return entry.Position.FindPoint( value, active & ~( value < 0.f ) );
	}

	/** Turns the items' distances into input keys of the position curve. */
	FFloats FindInputKeys( const FPrepLanes& entry, FMask active )
	{
		const TCurveLanes<FReparamPoint>& Curve = entry.Reparam;
		const FInts Found = GetPointIndexForValue( entry.Distance, entry, active );
		const FInts Index = Found < 0 ? FInts{} : Found;
		const FFloats StartKey = LoadFloats( Curve.Points, Curve.GetOffsets( Index, offsetof( FReparamPoint, OutVal ) ), active );

		// Only a distance between two points reads a second point. The other lanes keep the output of the curve's end.
		const FMask IsInside = active & ( Found >= 0 ) & ( Found < Curve.NumPoints - 1 );
		const FFloats EndKey = LoadFloats( Curve.Points, Curve.GetOffsets( Index + 1, offsetof( FReparamPoint, OutVal ) ), IsInside );
		const FFloats StartDistance = Curve.LoadKeys( Index, IsInside );
		const FFloats Span = Curve.LoadKeys( Index + 1, IsInside ) - StartDistance;

		const FMask HasSpan = IsInside & ( Span > 0.f );
		const FFloats Fraction = ( entry.Distance - StartDistance ) / ( HasSpan ? Span : Splat( 1.f ) );
		return HasSpan ? MultiplyAdd( Fraction, EndKey - StartKey, StartKey ) : StartKey;
	}

	/** Copies a vector field of each lane's position point to the output, in single precision. */
	void CopyPointField( const TCurveLanes<FPositionPoint>& curve, FInts index, size_t field, FMask active, FVector3f* out, int32 num )
	{
		const FFloats X = LoadDoublesAsFloats( curve.Points, curve.GetOffsets( index, field + offsetof( FVector, X ) ), active );
		const FFloats Y = LoadDoublesAsFloats( curve.Points, curve.GetOffsets( index, field + offsetof( FVector, Y ) ), active );
		const FFloats Z = LoadDoublesAsFloats( curve.Points, curve.GetOffsets( index, field + offsetof( FVector, Z ) ), active );
		for( int32 Lane = 0; Lane < num; ++Lane )
		{
			out[ Lane ] = FVector3f( X[ Lane ], Y[ Lane ], Z[ Lane ] );
		}
	}
}

void KR_VARIANT( CalculuatePrepData )( const FPrepEntry* Entries, FVector3f* StartPositions, FVector3f* StartTangents, FVector3f* EndPositions,
	FVector3f* EndTangents, float* Alphas, int32 Count )
{
	for( int32 First = 0; First < Count; First += LaneCount )
	{
		const int32 Num = CountActiveLanes( Count - First );
		const FPrepLanes Entry = LoadPrepEntries( Entries + First, Num );
		// The lanes beyond Count have no points either.
		const FMask Active = ( Entry.Reparam.NumPoints > 0 ) & ( Entry.Position.NumPoints > 0 );

		const FFloats Key = FindInputKeys( Entry, Active );
		const FInts Start = GetPointIndexForValue_Position( Key, Entry, Active );
		const FInts End = Start + 1 < Entry.Position.NumPoints ? Start + 1 : Start;

		CopyPointField( Entry.Position, Start, offsetof( FPositionPoint, OutVal ), Active, StartPositions + First, Num );
		CopyPointField( Entry.Position, Start, offsetof( FPositionPoint, LeaveTangent ), Active, StartTangents + First, Num );
		CopyPointField( Entry.Position, End, offsetof( FPositionPoint, OutVal ), Active, EndPositions + First, Num );
		CopyPointField( Entry.Position, End, offsetof( FPositionPoint, ArriveTangent ), Active, EndTangents + First, Num );

		const FFloats Fraction = Key - Floor( Key );
		for( int32 Lane = 0; Lane < Num; ++Lane )
		{
			Alphas[ First + Lane ] = Fraction[ Lane ];
		}
	}
}
