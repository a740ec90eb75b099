namespace
{
	int32 GetSmaller( int32 a, int32 b ) { return a < b ? a : b; }
	int32 GetLarger( int32 a, int32 b ) { return a > b ? a : b; }

	/** The part of a disc's bounding box that a call works on. */
	struct FFogRange
	{
		uint8* Data;
		int32 Start, End;
		int32 TextureSize;
		int32 BoxWidth, BoxMinX, BoxMinY;
		float CenterX, CenterY;
	};

	/** Raises the red bytes of all pixels in the range to what getRed returns, from 0 to 255, for their squared distances from the centre. */
	template<class GetRedType> [[gnu::always_inline]] inline void RaisePixels( const FFogRange& range, GetRedType getRed )
	{
		using FPixels = uint8 __attribute__( ( vector_size( LaneCount * sizeof( int32 ) ) ) );
		constexpr int32 BytesPerPixel = 4;
		constexpr int32 RedShift = 16;

		if( range.Start >= range.End || range.BoxWidth <= 0 )
		{
			return;
		}
		const int32 LastRow = ( range.End - 1 ) / range.BoxWidth;
		for( int32 Row = range.Start / range.BoxWidth; Row <= LastRow; ++Row )
		{
			const int32 Y = range.BoxMinY + Row;
			if( Y < 0 || Y >= range.TextureSize )
			{
				continue;
			}
			const int32 RowStart = Row * range.BoxWidth;
			const int32 Left = GetLarger( range.BoxMinX + GetLarger( range.Start - RowStart, 0 ), 0 );
			const int32 Right = GetSmaller( range.BoxMinX + GetSmaller( range.End - RowStart, range.BoxWidth ), range.TextureSize );
			const float DeltaY = static_cast<float>( Y ) - range.CenterY;
			const FFloats DeltaYSquared = Splat( DeltaY * DeltaY );
			for( int32 X = Left; X < Right; X += LaneCount )
			{
				const FFloats DeltaX = __builtin_convertvector( GetLaneNumbers() + X, FFloats ) - range.CenterX;
				const FPixels Red = reinterpret_cast<FPixels>( getRed( MultiplyAdd( DeltaX, DeltaX, DeltaYSquared ) ) << RedShift );

				// Beyond the end, another worker may be at work.
				uint8* const Address = range.Data + ( static_cast<int64>( Y ) * range.TextureSize + X ) * BytesPerPixel;
				const auto Raise = [ Address, Red ]( size_t numBytes )
				{
					FPixels Pixels = {};
					__builtin_memcpy( &Pixels, Address, numBytes );
					Pixels = Pixels > Red ? Pixels : Red;
					__builtin_memcpy( Address, &Pixels, numBytes );
				};
				Right - X >= LaneCount ? Raise( sizeof( FPixels ) ) : Raise( ( Right - X ) * BytesPerPixel );
			}
		}
	}

	/** Maps a value from one range to another, and clamps it there. A NaN gives outMin. */
	FFloats GetMappedRangeValueClamped( FFloats value, float inMin, float inMax, float outMin, float outMax )
	{
		FFloats Fraction = ( value - inMin ) / ( inMax - inMin );
		Fraction = Fraction > 0.f ? Fraction : FFloats{};
		Fraction = Fraction < 1.f ? Fraction : Splat( 1.f );
		return MultiplyAdd( Fraction, Splat( outMax - outMin ), Splat( outMin ) );
	}
}

void KR_VARIANT( ComputeFOVGradiant )( uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth,
	int32 BoxHeight, int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, float Radius, float OuterRadius, uint8 MaxValue )
{
	const FInts Inner = FInts{} + ( static_cast<int32>( UpperRange ) & 255 );
	RaisePixels( { Data, Start, End, TextureSize, BoxWidth, BoxMinX, BoxMinY, CenterX, CenterY },
		[ & ]( FFloats distanceSquared ) -> FInts
		{
			const FMask IsInside = distanceSquared < RadiusSquared;
			if( !AnyLane( ~IsInside ) )
			{
				return Inner;
			}
			FFloats Value = GetMappedRangeValueClamped( Sqrt( distanceSquared ), Radius, OuterRadius, UpperRange, UpperRange - 255.f );
			Value = Value > 0.f ? Value : FFloats{};
			Value = Value < 255.f ? Value : Splat( 255.f );
			return IsInside ? Inner : __builtin_convertvector( Value, FInts );
		} );
}

void KR_VARIANT( ComputeFOVNoGradiant )( uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32 TextureSizeSquared, int32 BoxWidth,
	int32 BoxHeight, int32 BoxMinX, int32 BoxMinY, float CenterX, float CenterY, float RadiusSquared, uint8 MaxValue )
{
	RaisePixels( { Data, Start, End, TextureSize, BoxWidth, BoxMinX, BoxMinY, CenterX, CenterY },
		[ & ]( FFloats distanceSquared ) -> FInts { return ( distanceSquared < RadiusSquared ) & static_cast<int32>( MaxValue ); } );
}
