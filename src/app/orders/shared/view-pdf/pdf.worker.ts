// Reads the documents beside the page, so that it never stands still.
import './older-browsers';
import 'pdfjs-dist/legacy/build/pdf.worker.min.mjs';
