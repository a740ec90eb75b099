/*
 * Creates data textures with a CPU byte buffer beside each, and packs four numbers at a time into
 * one pixel of such a buffer. The pixel format ties the parts together: its byte size determines
 * the length of the buffer and, handed to PackValue, picks the channel type. SetupBuffer has to
 * come first, because ResizeBuffer reads the format from the texture that is already there.
 */
#include "Conveyors/KRConveyorItemRenderTargetWriter.h"

#include "Engine/Texture2D.h"

namespace DataTexture
{
	constexpr int32 NumChannels = 4;

	static int32 GetBytesPerPixel( EPixelFormat format )
	{
		switch( format )
		{
		case PF_A32B32G32R32F: return 16;
		case PF_A16B16G16R16: return 8;
		case PF_B8G8R8A8: return 4;
		default: check( false ); return 0;
		}
	}

	/** Creates a texture whose texels a material reads exactly as they were written. */
	static UTexture2D* Create( int32 width, int32 height, EPixelFormat format )
	{
		UTexture2D* const Texture = UTexture2D::CreateTransient( width, height, format );
		check( Texture );
		// With sRGB on, sampling would bend the stored numbers by a gamma curve, and a filter
		// other than nearest would blend neighbouring texels.
		Texture->SRGB = false;
		Texture->Filter = TF_Nearest;
		Texture->AddressX = TA_Clamp;
		Texture->AddressY = TA_Clamp;
		Texture->UpdateResource();
		return Texture;
	}

	template<class ChannelType> static void WritePixel( const ChannelType ( &channels )[ NumChannels ], TArray<uint8>& buffer, int32 pixelIndex )
	{
		constexpr int64 PixelSize = sizeof( channels );
		// The whole pixel has to fit, not just its first byte: with 8 bytes per pixel, index 3
		// covers bytes 24 to 31 and needs a buffer of at least 32.
		check( pixelIndex >= 0 && ( pixelIndex + 1 ) * PixelSize <= buffer.Num() );
		FMemory::Memcpy( buffer.GetData() + pixelIndex * PixelSize, channels, PixelSize );
	}

	// Drops the fraction, then keeps the bits that fit the channel instead of clamping: 300.7
	// becomes 300 and is stored in a uint8 as 44.
	template<class ChannelType> static ChannelType ToLowBits( float value ) { return static_cast<ChannelType>( FMath::TruncToInt( value ) ); }
}

void KRConveyorItemRendererWriter::SetupBuffer(
	UTexture2D*& out_texture, TArray<uint8>& out_buffer, EPixelFormat format, int32 width, int32 height, FName name )
{
	out_texture = DataTexture::Create( width, height, format );
	out_buffer.Empty();
	out_buffer.AddZeroed( 2 * width * height * DataTexture::GetBytesPerPixel( format ) );
}

void KRConveyorItemRendererWriter::ResizeBuffer( UTexture2D*& out_texture, TArray<uint8>& out_buffer, int32 width, int32 height, FName name )
{
	check( out_texture );
	const EPixelFormat Format = out_texture->GetPixelFormat();
	out_texture = DataTexture::Create( width, height, Format );
	// Bytes that are already in the buffer keep their values; only added ones are zeroed.
	out_buffer.SetNumZeroed( width * height * DataTexture::GetBytesPerPixel( Format ) );
}

void KRConveyorItemRendererWriter::FlushBuffer( UTexture2D*& texture, TArray<uint8>& buffer, const FVector4& region, bool upload )
{
	FMemory::Memzero( buffer.GetData(), buffer.Num() );
	if( !upload )
	{
		return;
	}
	// The render thread reads the region after this function has returned, so it lives on the heap
	// until the callback deletes it. The buffer's memory is read just as late and must not be
	// reallocated before then.
	FUpdateTextureRegion2D* const Region = new FUpdateTextureRegion2D;
	Region->DestX = static_cast<int32>( region.X );
	Region->DestY = static_cast<int32>( region.Y );
	Region->SrcX = static_cast<int32>( region.Z );
	Region->SrcY = static_cast<int32>( region.W );
	Region->Width = texture->GetSizeX();
	Region->Height = texture->GetSizeY();

	const int32 BytesPerPixel = DataTexture::GetBytesPerPixel( texture->GetPixelFormat() );
	texture->UpdateTextureRegions( 0, 1, Region, texture->GetSizeX() * BytesPerPixel, BytesPerPixel / DataTexture::NumChannels, buffer.GetData(),
		[]( uint8*, const FUpdateTextureRegion2D* uploadedRegion ) { delete uploadedRegion; } );
}

void KRConveyorItemRendererWriter::PackValue( float a, float b, float c, float d, TArray<uint8>& buffer, int32 pixelIndex, int32 bytesPerPixel )
{
	using namespace DataTexture;
	// The size stands for the format: 16 means four floats, 8 four uint16 and 4 four uint8. Any
	// other size writes nothing.
	if( bytesPerPixel == 16 )
	{
		WritePixel<float>( { a, b, c, d }, buffer, pixelIndex );
	}
	else if( bytesPerPixel == 8 )
	{
		WritePixel<uint16>( { ToLowBits<uint16>( a ), ToLowBits<uint16>( b ), ToLowBits<uint16>( c ), ToLowBits<uint16>( d ) }, buffer, pixelIndex );
	}
	else if( bytesPerPixel == 4 )
	{
		WritePixel<uint8>( { ToLowBits<uint8>( a ), ToLowBits<uint8>( b ), ToLowBits<uint8>( c ), ToLowBits<uint8>( d ) }, buffer, pixelIndex );
	}
}
